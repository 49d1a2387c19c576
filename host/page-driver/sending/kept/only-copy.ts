import { setTimeout as sleep } from "node:timers/promises";
import { publicSite } from "#common/net/public-site.ts";
import type { DevToolsSession } from "../../../browser/page-session.ts";

/** A page that shows a dialog doesn't answer. */
const longestReadMs = 1000;

/** Runs in the page: whether it shows what stands in the browser's storage or databases. Many a page only keeps its counts there. */
const showsStored = `(async () => {
  // Its server builds the pages, and takes what they send as forms.
  if ([...document.querySelectorAll('form[method="post" i]')].some((form) => URL.parse(form.getAttribute("action") ?? "", location.href)?.origin === origin)) return false;
  const fields = [...document.querySelectorAll("input, textarea")].map(({ value }) => value);
  const shown = [document.body?.innerText ?? "", ...fields].join("\\n").replace(/\\s+/g, " ");
  const contentOf = (text) => { try { return JSON.parse(text); } catch { return text; } };
  const isBinary = (value) => ArrayBuffer.isView(value) || value instanceof ArrayBuffer;
  const leavesOf = (value) => isBinary(value) ? [] : typeof value === "object" && value ? Object.values(value).flatMap(leavesOf) : [String(value).replace(/\\s+/g, " ").trim()];
  const isShown = (kept) => leavesOf(kept).some((text) => /\\S \\S|\\S{12}/.test(text) && shown.includes(text));
  if ([localStorage, sessionStorage].some((storage) => Object.values(storage).some((text) => isShown(contentOf(text))))) return true;
  const answerTo = (request) => new Promise((done) => { request.onsuccess = () => done(request.result); request.onerror = () => done(null); });
  for (const { name } of await indexedDB.databases()) {
    const database = await answerTo(indexedDB.open(name));
    for (const store of database?.objectStoreNames ?? []) if (isShown(await answerTo(database.transaction(store).objectStore(store).getAll(null, 100)))) return database.close(), true;
    database?.close();
  }
  return false;
})()`;

/** "/lang/en.json": a server that only gives files keeps nothing. */
const filePath = /\.\w{2,5}$/;

/** Some pages have no server for what they keep: a press there changes or deletes the only copy, and sends nothing that could be held. */
export class OnlyCopy {
  #hasServer = false;

  /** To be called for the page and its frames. */
  hear(session: DevToolsSession): void {
    session.on("Network.requestWillBeSent", ({ type, documentURL, request: { method, url } }) => {
      if (method === "GET" && filePath.test(URL.parse(url)?.pathname ?? "")) return;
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
