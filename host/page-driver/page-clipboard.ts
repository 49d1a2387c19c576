import type { DevToolsSession } from "../browser/page-session.ts";
import type { PageScripts } from "./page-scripts.ts";

/** The browser tells of a copy within a few milliseconds; a click that copies takes longer, from press to release. */
const shortestClickMs = 50;

/**
 * Reads what a page has copied. All pages of a browser share its clipboard, and reading needs a permission that the
 * page itself could use as well. So only the page used last gets it, for this moment: it knows the text already.
 */
export class PageClipboard {
  static #usedLast: PageClipboard | undefined;
  static #usedSince = 0;
  readonly #session: DevToolsSession;
  readonly #scripts: PageScripts;
  #last = Promise.resolve("");

  constructor(session: DevToolsSession, scripts: PageScripts) {
    this.#session = session;
    this.#scripts = scripts;
  }

  notePageUsed(): void {
    if (PageClipboard.#usedLast === this) return;
    PageClipboard.#usedLast = this;
    PageClipboard.#usedSince = Date.now();
  }

  /** Answers "" when there is no text, or when it may come from another page. */
  read(origin: string): Promise<string> {
    const changedAt = Date.now();
    this.#last = this.#last.then(() => this.#read(origin, changedAt)).catch(() => "");
    return this.#last;
  }

  async #read(origin: string, changedAt: number): Promise<string> {
    const isOwnCopy = PageClipboard.#usedLast === this && changedAt - PageClipboard.#usedSince >= shortestClickMs;
    if (!isOwnCopy) return "";
    const { browserContextId } = (await this.#session.send("Target.getTargetInfo")).targetInfo;
    const allowReading = (setting: "granted" | "prompt") =>
      this.#session.send("Browser.setPermission", { permission: { name: "clipboard-read" }, setting, origin, browserContextId });
    await allowReading("granted");
    const reply = await this.#scripts.run({ world: "agent", script: "navigator.clipboard.readText()", timeoutMs: 1000 });
    await allowReading("prompt");
    return reply.ok && typeof reply.result === "string" ? reply.result : "";
  }
}
