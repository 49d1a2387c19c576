import { setTimeout as pause } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { developerParts } from "#common/pages/developer-parts.ts";
import type { BrowserPage } from "../browser/browser-page.ts";
import { findChromium } from "../browser/find-chromium.ts";
import { ProfileBrowser } from "../browser/profile-browser.ts";
import { RequestGate, type PausedRequest } from "../browser/request-gate.ts";
import { explainFailure } from "../views/page-address.ts";
import pageParts from "./page-parts.js?raw";
import unseenActs from "./unseen-acts.js?raw";

const longestLoadMs = 30_000;
const longestSettlingMs = 8000;
const quietMs = 300;
/** Some buttons only begin to do something after a while. */
const longestThoughtMs = 1000;
const files = new Set<string>(["Stylesheet", "Image", "Media", "Font", "Script"]);
const notFound = 404;
/** Those of the development server itself. */
const ofServer = /^\/(?:@|__|_next\/|_astro\/|node_modules\/|\.well-known\/)|^\/favicon\.ico$/;
/** What only this browser refuses. */
const ofBrowser = /NotAllowedError|NotSupportedError|ResizeObserver loop/;

export interface PagePart {
  kind: "button" | "form";
  key: string;
  label: string;
}

export interface PageLink {
  path: string;
  label: string;
  /** What stands around it: its card, or its row. */
  about: string;
  /** The headings in there, and its own words. */
  names: string[];
  isShown: boolean;
}

/** What was written into a field of a form. */
export interface WrittenField {
  name: string;
  value: string;
  isNumber: boolean;
}

export interface UsedPart {
  before: SeenPage;
  deafFields: string[];
  pickyFields: string[];
  written: WrittenField[];
}

/** A page as it stands. */
export interface SeenPage {
  path: string;
  title: string;
  text: string;
  /** What the page has stored in the browser. */
  kept: string;
  fields: string;
  headings: string[];
  links: PageLink[];
  parts: PagePart[];
  asksForPassword: boolean;
}

export interface FailedAnswer {
  method: string;
  url: string;
  status: number;
  type: string;
}

/** What has happened since the last time that somebody asked. */
export interface PageNews {
  errors: string[];
  failed: FailedAnswer[];
  /** What would have reached somebody else. */
  kept: string[];
  /** Something was asked of the app's own server, a window or a dialog came up, or a file was loaded. */
  hasActed: boolean;
  hasLoaded: boolean;
  /** The addresses and texts of what was sent; null where one can't be read. */
  sent: (string | null)[];
}

interface PageRules {
  isOwn(url: URL): boolean;
  profileFolder: string;
  chromiumFlags: readonly string[];
}

/** A page that nobody sees, of a browser that has never been anywhere. */
export class TrialPage {
  /** From then on, nothing leaves for other servers but for files. */
  isActing = false;
  readonly #browser: ProfileBrowser;
  readonly #page: BrowserPage;
  readonly #isOwn: PageRules["isOwn"];
  readonly #pending = new Set<string>();
  readonly #requests = new Map<string, Protocol.Network.Request>();
  #news = noNews();
  #documentStatus = 0;
  #lastStir = 0;
  #turn = 0;

  static async open({ isOwn, profileFolder, chromiumFlags }: PageRules): Promise<TrialPage> {
    const executable = findChromium();
    if (!executable) throw new Error("There is no Chromium on this computer to try the app in.");
    let opened: TrialPage | undefined;
    const browser = await ProfileBrowser.start({
      executable, profileFolder, downloadsFolder: profileFolder, extraFlags: chromiumFlags,
      onPopup: ({ page }) => {
        opened?.note({ hasActed: true });
        page.close();
      },
    });
    try {
      opened = new TrialPage(browser, await browser.openPage("about:blank"), isOwn);
      await opened.#begin();
      return opened;
    } catch (error) {
      await browser.close();
      throw error;
    }
  }

  private constructor(browser: ProfileBrowser, page: BrowserPage, isOwn: PageRules["isOwn"]) {
    this.#browser = browser;
    this.#page = page;
    this.#isOwn = isOwn;
  }

  /** Gives the status of the answer; 0 for none, as with a file that is only loaded down. */
  async visit(url: string): Promise<{ status: number; error?: string }> {
    this.takeNews();
    this.#documentStatus = 0;
    const { session } = this.#page;
    const stop = new AbortController();
    const loaded = new Promise<void>((resolve) => {
      const forget = session.on("Page.loadEventFired", () => resolve());
      stop.signal.addEventListener("abort", forget);
    });
    const { errorText, isDownload } = await session.send("Page.navigate", { url });
    if (!errorText) await Promise.race([loaded, pause(longestLoadMs)]);
    stop.abort();
    if (errorText && !isDownload && this.#documentStatus === 0 && errorText !== "net::ERR_ABORTED") return { status: 0, error: explainFailure(url, errorText) };
    await this.settle();
    return { status: this.#documentStatus };
  }

  read(): Promise<SeenPage> {
    return this.#run<SeenPage>("read()");
  }

  /** Uses it as somebody would who tries everything. False where it isn't there any more. */
  async use({ key }: PagePart): Promise<false | UsedPart> {
    const name = JSON.stringify(key);
    this.#turn += 1;
    const prepare = `prepare(${name}, ${this.#turn})`;
    const found = await this.#run<{ place: { x: number; y: number } | null } | null>(prepare);
    if (!found) return false;
    await pause(50);
    const { isDeaf: deafFields, isPicky: pickyFields, written } = await this.#run<{ isDeaf: string[]; isPicky: string[]; written: WrittenField[] }>(`judge(${name})`);
    const before = await this.read();
    this.takeNews();
    // What was written may have moved it.
    const place = (await this.#run<typeof found>(prepare))?.place;
    await this.#run("watch()");
    if (place) await this.#click(place);
    else await this.#run(`press(${name})`);
    await this.settle();
    return { before, deafFields, pickyFields, written };
  }

  /** Whether using this button has changed nothing at all. */
  async isStill({ key }: PagePart): Promise<boolean> {
    const seemsStill = () => this.#run<boolean>(`isStill(${JSON.stringify(key)})`);
    if (!(await seemsStill())) return false;
    await pause(longestThoughtMs);
    return seemsStill();
  }

  neighbours({ key }: PagePart): Promise<PagePart[]> {
    return this.#run<PagePart[]>(`neighbours(${JSON.stringify(key)})`);
  }

  takeNews(): PageNews {
    const news = this.#news;
    this.#news = noNews();
    return news;
  }

  note(more: Partial<PageNews>): void {
    Object.assign(this.#news, more);
  }

  /** How the server answers at an address, asked like the page would. */
  async ask(url: string, method: string): Promise<{ status: number; text: string }> {
    const request = `fetch(${JSON.stringify(url)}, { method: ${JSON.stringify(method)}${/^(?:GET|HEAD)$/.test(method) ? "" : ', body: "{}"'} })`;
    const { result } = await this.#page.session.send("Runtime.evaluate", {
      expression: `${request}.then(async (answer) => ({ status: answer.status, text: (await answer.text()).slice(0, 5000) }), () => ({ status: 0, text: "" }))`,
      awaitPromise: true, returnByValue: true,
    });
    await this.settle();
    this.takeNews();
    return result.value as { status: number; text: string };
  }

  /** Until nothing is under way any more. */
  async settle(): Promise<void> {
    this.#lastStir = performance.now();
    const deadline = this.#lastStir + longestSettlingMs;
    while (performance.now() < deadline && (this.#pending.size > 0 || performance.now() - this.#lastStir < quietMs)) await pause(40);
  }

  async close(): Promise<void> {
    await this.#browser.close();
  }

  async #begin(): Promise<void> {
    const gates: Promise<void>[] = [];
    this.#page.eachFrame((session) => {
      gates.push(new RequestGate(session).close((paused, gate) => gate.answer(paused, this.#mayLeave(paused))));
      session.on("Runtime.exceptionThrown", ({ exceptionDetails }) => this.#noteError(exceptionDetails));
      session.on("Network.requestWillBeSent", ({ requestId, request, type = "Other" }) => {
        this.#stir();
        this.#requests.set(requestId, request);
        const url = URL.parse(request.url);
        if (!url || ofServer.test(url.pathname) || !/^(?:Document|XHR|Fetch|Script)$/.test(type)) return;
        this.#pending.add(requestId);
        if (type !== "Script") this.#news.sent.push(request.url, request.postData ?? (request.hasPostData ? null : ""));
        if (type === "Document" ? request.method !== "GET" : type !== "Script") this.#news.hasActed = true;
      });
      session.on("Network.responseReceived", ({ requestId, response, type }) => this.#noteAnswer(requestId, response, type));
      session.on("Network.loadingFinished", ({ requestId }) => this.#end(requestId));
      session.on("Network.loadingFailed", ({ requestId, type, canceled = false }) => {
        const url = URL.parse(this.#requests.get(requestId)?.url ?? "");
        // Without a script of somebody else's, the app's own may fail.
        if (type === "Script" && !canceled && url && !this.#isOwn(url)) this.#news.kept.push(url.host);
        this.#end(requestId);
      });
      for (const domain of ["Runtime.enable", "Network.enable"] as const) session.send(domain).catch(() => {});
    });
    const { session } = this.#page;
    session.on("Network.webSocketFrameSent", ({ response }) => this.note({ hasActed: true, sent: [...this.#news.sent, response.payloadData] }));
    session.on("Page.loadEventFired", () => void (this.#news.hasLoaded = true));
    session.on("Page.downloadWillBegin", () => void (this.#news.hasActed = true));
    // It wants to write a mail, or to call somebody.
    session.on("Page.frameRequestedNavigation", ({ url }) => {
      if (!/^https?:/i.test(url)) this.#news.hasActed = true;
    });
    session.on("Page.javascriptDialogOpening", () => {
      this.#news.hasActed = true;
      session.send("Page.handleJavaScriptDialog", { accept: true, promptText: "Vyra QA" }).catch(() => {});
    });
    this.#page.begin();
    await this.#page.begun;
    await Promise.all([...gates, session.send("Page.addScriptToEvaluateOnNewDocument", { source: unseenActs }), session.send("Emulation.setFocusEmulationEnabled", { enabled: true })]);
  }

  #end(requestId: string): void {
    this.#pending.delete(requestId);
    this.#stir();
  }

  #stir(): void {
    this.#lastStir = performance.now();
  }

  #mayLeave({ request, resourceType }: PausedRequest): boolean {
    const url = URL.parse(request.url);
    if (!url || !/^https?:$/.test(url.protocol)) return true;
    const onlyReads = /^(?:GET|HEAD|OPTIONS)$/.test(request.method);
    const isFree = this.#isOwn(url) || (onlyReads && (!this.isActing || files.has(resourceType)));
    // Nobody waits for the answer to what only counts.
    if (!isFree && resourceType !== "Ping") this.#news.kept.push(url.host);
    return isFree;
  }

  #noteError({ text, exception, url = "", stackTrace }: Protocol.Runtime.ExceptionDetails): void {
    const source = URL.parse(stackTrace?.callFrames[0]?.url || url);
    const [message = ""] = (exception?.description ?? `${text} ${String(exception?.value ?? "")}`).split("\n    at ");
    const isOfApp = !source || !/^https?:$/.test(source.protocol) || this.#isOwn(source);
    if (isOfApp && !ofBrowser.test(message) && !this.#news.errors.includes(message)) this.#news.errors.push(message);
  }

  #noteAnswer(requestId: string, { url, status: told, mimeType }: Protocol.Network.Response, type: string): void {
    const address = URL.parse(url);
    // Where there is no such file, many a server sends its first page.
    const status = told < 400 && files.has(type) && mimeType === "text/html" ? notFound : told;
    if (type === "Document") this.#documentStatus = status;
    if (!address || status < 400 || !this.#isOwn(address) || ofServer.test(address.pathname)) return;
    this.#news.failed.push({ method: this.#requests.get(requestId)?.method ?? "GET", url, status, type });
  }

  async #click(place: { x: number; y: number }): Promise<void> {
    const { session } = this.#page;
    const mouse = { ...place, button: "left", clickCount: 1 } as const;
    for (const type of ["mouseMoved", "mousePressed", "mouseReleased"] as const) {
      // While a dialog is open, the page doesn't answer.
      await Promise.race([session.send("Input.dispatchMouseEvent", { type, ...mouse }).catch(() => {}), pause(2000)]);
    }
  }

  /** In a world of its own, where the page's scripts can't reach it. */
  async #run<Value>(call: string): Promise<Value> {
    const { session } = this.#page;
    const { frameTree } = await session.send("Page.getFrameTree");
    const { executionContextId: contextId } = await session.send("Page.createIsolatedWorld", { frameId: frameTree.frame.id, worldName: "trial" });
    const expression = `${pageParts}partsOfPage(${JSON.stringify(developerParts)}).${call}`;
    const { result, exceptionDetails } = await session.send("Runtime.evaluate", { expression, contextId, returnByValue: true });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value as Value;
  }
}

function noNews(): PageNews {
  return { errors: [], failed: [], kept: [], hasActed: false, hasLoaded: false, sent: [] };
}
