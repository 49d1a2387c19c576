import { setTimeout as sleep } from "node:timers/promises";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";

/** A page that shows a dialog doesn't answer. */
const longestReadMs = 300;

/** Runs in the page: whether it shows what stands in the browser's storage, or has a database. */
const showsStored = `(async () => {
  const fields = [...document.querySelectorAll("input, textarea")].map(({ value }) => value);
  const shown = [document.body?.innerText ?? "", ...fields].join("\\n").replace(/\\s+/g, " ");
  const contentOf = (text) => { try { return JSON.parse(text); } catch { return text; } };
  const leavesOf = (value) => typeof value === "object" && value ? Object.values(value).flatMap(leavesOf) : [String(value).replace(/\\s+/g, " ").trim()];
  const texts = [localStorage, sessionStorage].flatMap((storage) => Object.values(storage).flatMap((text) => leavesOf(contentOf(text))));
  return texts.some((text) => /\\S \\S|\\S{12}/.test(text) && shown.includes(text)) || (await indexedDB.databases()).length > 0;
})()`;

/** Some pages have no server for what they keep: a press there changes or deletes the only copy, and sends nothing that could be held. */
export class OnlyCopy {
  #hasServer = false;

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    session.on("Network.requestWillBeSent", ({ type, documentURL, request: { url } }) => {
      if ((type === "XHR" || type === "Fetch") && publicSite(url) === publicSite(documentURL)) this.#hasServer = true;
    });
    session.on("Network.webSocketCreated", () => void (this.#hasServer = true));
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#hasServer = false;
    });
  }

  async isIn(session: DevToolsSession | undefined): Promise<boolean> {
    if (this.#hasServer || !session) return false;
    const reading = session.send("Runtime.evaluate", { expression: showsStored, awaitPromise: true, returnByValue: true }).then(({ result }) => result.value === true, () => false);
    return Promise.race([reading, sleep(longestReadMs, false, { ref: false })]);
  }
}
