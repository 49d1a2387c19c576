import { z } from "zod";
import { keepNewest } from "#common/keep-newest.ts";
import { contentsOf } from "#common/net/request-contents.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";
import { agentWorldName } from "../../page-document.ts";
import { leavesOf } from "../leaves-of.ts";
import { areSignsIn, signsOf, type SentText } from "../typed-texts.ts";

const bindingName = "daravorHearFrame";
const heardSchema = z.object({ origin: z.string(), text: z.string() });
const mostHeard = 2000;
/** Nearly every request says such a thing. */
const empty = /^(?:[01]?|true|false|null|undefined)$/;
/** In the agent's world, where the page can't say anything else. What is no plain text, and what comes through a port, nobody could follow: it is passed on as "". */
const hearMessages = `if (top !== self) addEventListener("message", ({ data, origin, ports }) => {
  const read = () => { try { return JSON.stringify(data) ?? ""; } catch { return ""; } };
  const text = ports.length > 0 ? "" : read();
  ${bindingName}(JSON.stringify({ origin, text: text === "{}" ? "" : text }));
}, true)`;

/** What a page tells its frames since a press, by messages, names and what stands behind "#": none of it was in a request. */
export class ToldToFrames {
  readonly #isOfPage: (origin: string) => boolean;
  readonly #sessions = new Set<DevToolsSession>();
  #isHearing = false;
  readonly #values = new Set<string>();
  readonly #signs = new Set<string>();
  #isUnclear = false;

  /** `isOfPage`: frames of other sites only tell each other what they know by themselves. */
  constructor(isOfPage: (origin: string) => boolean) {
    this.#isOfPage = isOfPage;
  }

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    this.#sessions.add(session);
    session.on("Runtime.bindingCalled", ({ name, payload }) => {
      if (name !== bindingName) return;
      const { origin, text } = heardSchema.parse(JSON.parse(payload));
      if (this.#isOfPage(origin)) this.#note(text);
    });
    session.on("Page.frameNavigated", ({ frame: { parentId, name = "", urlFragment = "" } }) => {
      for (const text of parentId ? [name, urlFragment.slice(1)] : []) if (text) this.#note(text);
    });
    if (this.#isHearing) layInto(session);
  }

  /** To be called before a press: pages that nobody has pressed stay as they are. */
  begin(): void {
    this.#values.clear();
    this.#signs.clear();
    this.#isUnclear = false;
    if (!this.#isHearing) for (const session of this.#sessions) layInto(session);
    this.#isHearing = true;
  }

  /** Whether a frame may pass some of it on. */
  mayBeIn(sent: SentText): boolean {
    if (!this.#isHearing || this.#isUnclear || areSignsIn(sent, [...this.#signs])) return true;
    const { searchParams = [] } = URL.parse(sent.url) ?? {};
    return this.#values.size > 0 && leavesOf([[...searchParams].map(([, value]) => value), sent.postData]).some((value) => this.#values.has(value));
  }

  #note(text: string): void {
    this.#isUnclear ||= text === "";
    const values = leavesOf(contentsOf(text)).flatMap((value) => [value, ...(value.match(/\d{2,}/g) ?? [])]);
    for (const value of values.filter((each) => !empty.test(each))) {
      this.#values.add(value);
      for (const sign of signsOf(value)) this.#signs.add(sign);
    }
    for (const heard of [this.#values, this.#signs]) keepNewest(heard, mostHeard);
  }
}

function layInto(session: DevToolsSession): void {
  session.send("Runtime.addBinding", { name: bindingName, executionContextName: agentWorldName }).catch(() => {});
  session.send("Page.addScriptToEvaluateOnNewDocument", { source: hearMessages, worldName: agentWorldName, runImmediately: true }).catch(() => {});
}
