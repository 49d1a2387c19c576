import type { DevToolsSession } from "../browser/page-session.ts";
import type { PageScripts } from "./page-scripts.ts";

/**
 * Reads what a page has copied. All pages of a browser share its clipboard, and reading needs a permission that the
 * page itself could use as well. So only the page used last gets it, for this moment: it knows the text already.
 */
export class PageClipboard {
  static #usedLast: PageClipboard | undefined;
  readonly #session: DevToolsSession;
  readonly #scripts: PageScripts;
  #last = Promise.resolve("");

  constructor(session: DevToolsSession, scripts: PageScripts) {
    this.#session = session;
    this.#scripts = scripts;
  }

  notePageUsed(): void {
    PageClipboard.#usedLast = this;
  }

  /** Answers "" when there is no text, or when it may come from another page. */
  read(origin: string): Promise<string> {
    this.#last = this.#last.then(() => this.#read(origin)).catch(() => "");
    return this.#last;
  }

  async #read(origin: string): Promise<string> {
    if (PageClipboard.#usedLast !== this) return "";
    const { browserContextId } = (await this.#session.send("Target.getTargetInfo")).targetInfo;
    const allowReading = (setting: "granted" | "prompt") =>
      this.#session.send("Browser.setPermission", { permission: { name: "clipboard-read" }, setting, origin, browserContextId });
    await allowReading("granted");
    const reply = await this.#scripts.run({ world: "agent", script: "navigator.clipboard.readText()", timeoutMs: 1000 });
    await allowReading("prompt");
    return reply.ok && typeof reply.result === "string" ? reply.result : "";
  }
}
