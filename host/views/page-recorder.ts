/*
 * Collects what goes wrong in a page, and its scripts' requests, and copies it into the agent's
 * world of that page. Lines given to keep() and requests settled by network events go into
 * #records, which start empty with each new main document. A change starts a short timer, and when
 * that fires the whole of #records is written over the former copy.
 */
import type { NetworkCall, PageRecords } from "#common/operations/page-records.ts";
import type { BrowserPage } from "../browser/browser-page.ts";
import { agentWorldName } from "../page-driver/page-document.ts";

const most = { consoleLogs: 20, exceptions: 20, networkCalls: 25 } as const;
const longestLine = 300;
const longestUrl = 400;
const passOnMs = 150;

/**
 * Keeps a page's newest errors, warnings and requests, and has them ready as `__vyraDevTools` in the agent's world. All of
 * it comes from the browser: the page's own functions stay as they are.
 */
export class PageRecorder {
  readonly #page: BrowserPage;
  #records: PageRecords = { consoleLogs: [], exceptions: [], networkCalls: [] };
  /**
   * Empty until the browser reports the agent's world; each new document brings another id.
   */
  #agentWorld = "";
  #passingOn: NodeJS.Timeout | undefined;

  constructor(page: BrowserPage) {
    const { session, targetId: mainFrameId } = page;
    this.#page = page;
    session.on("Runtime.executionContextCreated", ({ context }) => {
      // Frames inside the page can have a world of the same name; only the main frame's gets the
      // records.
      if (context.name !== agentWorldName || (context.auxData as { frameId?: string }).frameId !== mainFrameId) return;
      this.#agentWorld = context.uniqueId;
      this.#change();
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#records = { consoleLogs: [], exceptions: [], networkCalls: [] };
    });
    this.#hearRequests();
    void page.ended.then(() => clearTimeout(this.#passingOn));
  }

  keep(list: "consoleLogs" | "exceptions", line: string): void {
    this.#add(list, line.slice(0, longestLine));
  }

  #hearRequests(): void {
    const { session } = this.#page;
    // Requests without an outcome yet. Settling removes the entry, so a failure after the response
    // finds nothing and isn't recorded twice.
    const open = new Map<string, { method: string; url: string; startedAt: number }>();
    const settle = (requestId: string, isByScript: boolean, outcome: Pick<NetworkCall, "status" | "ok" | "error">) => {
      const request = open.get(requestId);
      open.delete(requestId);
      // Of what the page itself is made of, only what is missing tells anything.
      if (!request || (!isByScript && outcome.ok)) return;
      const { startedAt, ...call } = request;
      this.#add("networkCalls", { ...call, ...outcome, durationMs: Math.round(performance.now() - startedAt) });
    };
    const isScripts = (type: string | undefined) => type === "XHR" || type === "Fetch";
    session.on("Network.requestWillBeSent", ({ requestId, request, type }) => {
      // A redirect comes with the same id and replaces the entry, so the duration counts from the
      // last hop.
      if (type !== "Document") open.set(requestId, { method: request.method, url: request.url.slice(0, longestUrl), startedAt: performance.now() });
    });
    session.on("Network.responseReceived", ({ requestId, type, response: { status } }) => {
      // A picture with status 404 is kept, one with 200 is not; a script's request is kept either
      // way. The duration ends at the response, not at the end of its body.
      settle(requestId, isScripts(type), { status, ok: status < 400, error: "" });
    });
    session.on("Network.loadingFailed", ({ requestId, type, errorText, corsErrorStatus, canceled = false }) => {
      // Pages break off pictures and the like all the time.
      if (canceled && !isScripts(type)) return void open.delete(requestId);
      settle(requestId, isScripts(type), { status: 0, ok: false, error: corsErrorStatus?.corsError ?? errorText });
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) open.clear();
    });
  }

  #add<List extends keyof PageRecords>(list: List, item: PageRecords[List][number]): void {
    const items = this.#records[list] as (typeof item)[];
    items.push(item);
    // The 21st console line pushes out the oldest.
    if (items.length > most[list]) items.shift();
    this.#change();
  }

  #change(): void {
    // Further changes within the 150 ms join the running timer, as the records are read only when
    // it fires.
    this.#passingOn ??= setTimeout(() => {
      this.#passingOn = undefined;
      // The closing 0 is the result of the evaluation, so the records aren't described back to the
      // host.
      const expression = `globalThis.__vyraDevTools = ${JSON.stringify(this.#records)}; 0`;
      if (this.#agentWorld) this.#page.session.send("Runtime.evaluate", { expression, uniqueContextId: this.#agentWorld }).catch(() => {});
    }, passOnMs).unref();
  }
}
