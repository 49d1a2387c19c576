/*
 * Defines an element that shows a page living in the host and passes on what the owner does in it.
 * The watch reports size and visibility, which opens a hosted view or tells the standing one how
 * to show itself. Commands go out through that view, and most open one when none stands; events
 * and pictures come back through its callbacks, to be dispatched as DOM events or drawn on the
 * surface. A view can close and be replaced, so the last address and the fitted size are there for
 * the next one.
 */
import { z } from "zod";
import type {
  ChosenFiles,
  DockedViewEvent,
  DockedViewOperations,
  RunViewScript,
  ViewInputEvent,
} from "#common/operations/docked-view-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { copyText } from "../copy-text.ts";
import { toDataUrl } from "../data-url.ts";
import { toPageScript } from "../page-script/to-page-script.ts";
import type { DockedWebviewElement, DockedWebviewEvents, PageInputEvent } from "./docked-webview-element.ts";
import { fitPage, type FittedPage } from "./fit-page.ts";
import { HostedView } from "./hosted-view.ts";
import { toViewInput } from "./made-input.ts";
import { PagePickers } from "./page-pickers.ts";
import { PageSurface } from "./page-surface.ts";
import { ShowingWatch, type Showing } from "./showing-watch.ts";
import { keepFocusInView, takesText } from "./writing-scripts.ts";

/** Moving an element takes it out of the document and puts it back: the page stays for that long. */
const movingTimeMs = 1000;

/**
 * Fits only when the script ran and gave true; false, an error or the null of a failed call
 * doesn't.
 */
const textTaken = z.object({ ok: z.literal(true), value: z.literal(true) });

class DockedWebview extends HTMLElement implements DockedWebviewElement {
  static readonly observedAttributes = ["class", "style", "hidden"];

  readonly #root = this.attachShadow({ mode: "open" });
  readonly #surface = new PageSurface(this.#root, {
    send: (event) => this.#send(event),
    travel: (step) => void this.#travel(step),
    drop: (files, place) => void this.#drop(files, place),
    takesText: async () => {
      const answer = await this.#run({ script: toPageScript(takesText, []), world: "agent" }).catch(() => null);
      return textTaken.safeParse(answer).success;
    },
  });
  readonly #watch = new ShowingWatch(this, (showing) => this.#follow(showing));
  /**
   * Holds until the first measurement: a page that a call opens before then gets 1280 by 800.
   */
  #fittedPage: FittedPage = { width: 1280, height: 800, density: 1, scale: 1 };
  #isVisible = false;
  #view: HostedView | null = null;
  /**
   * Set only when a page is let go after the element has left the document. While it is null and
   * there is no view, the next opening counts as the first.
   */
  #url: string | null = null;
  #title = "";
  #farewell: number | undefined;

  connectedCallback(): void {
    // Back in time, the element keeps its view and the page goes on; later, a new view has to be
    // opened.
    clearTimeout(this.#farewell);
    this.#watch.start();
  }

  disconnectedCallback(): void {
    this.#watch.stop();
    this.#farewell = window.setTimeout(() => {
      // Read before the view goes: without it `getURL` would fall back to `src`, and the page
      // would come back at its opening address.
      this.#url = this.getURL();
      this.#view?.close();
      this.#view = null;
    }, movingTimeMs);
  }

  /**
   * Attributes can be set before the element is in the document; there is nothing to measure then,
   * and `connectedCallback` starts the watch later.
   */
  attributeChangedCallback(): void {
    if (this.isConnected) this.#watch.check();
  }

  get fittedPage(): FittedPage {
    return this.#fittedPage;
  }

  override focus(): void {
    this.#surface.focus();
  }

  getURL(): string {
    return this.#view?.state.url ?? this.#url ?? this.getAttribute("src") ?? "";
  }

  getTitle(): string {
    return this.#view?.state.title ?? "";
  }

  isLoading(): boolean {
    return this.#view?.state.isLoading ?? false;
  }

  canGoBack(): boolean {
    return this.#view?.state.canGoBack ?? false;
  }

  canGoForward(): boolean {
    return this.#view?.state.canGoForward ?? false;
  }

  get endReason(): string | null {
    return this.#view?.endReason ?? null;
  }

  getWebContentsId(): number {
    const webContentsId = this.#view?.webContentsId;
    if (!webContentsId) throw new Error("This web view shows no page yet.");
    return webContentsId;
  }

  async loadURL(url: string): Promise<void> {
    succeeded(await this.#call((host, webContentsId) => host.dockedViewLoad({ webContentsId, url })));
  }

  reload(): Promise<void> {
    return this.#travel("reload");
  }

  stop(): Promise<void> {
    return this.#travel("stop");
  }

  goBack(): Promise<void> {
    return this.#travel("back");
  }

  goForward(): Promise<void> {
    return this.#travel("forward");
  }

  async executeJavaScript(script: string, hasUserGesture = false, timeoutMs?: number): Promise<unknown> {
    return this.#run({ script, world: "page", hasUserGesture, timeoutMs });
  }

  async executeJavaScriptInIsolatedWorld(_world: 777, sources: readonly { code: string }[]): Promise<unknown> {
    // The line break ends a comment that closes one source, and the semicolon keeps the next from
    // continuing it: `a` followed by `(b)` would be a call.
    return this.#run({ script: sources.map(({ code }) => code).join("\n;"), world: "agent" });
  }

  async capturePage(format?: "png" | "jpeg"): Promise<{ toDataURL(): string }> {
    const { dataUrl } = succeeded(await this.#call((host, webContentsId) => host.dockedViewCapture({ webContentsId, format })));
    return { toDataURL: () => dataUrl };
  }

  sendInputEvent(event: PageInputEvent): void {
    const input = toViewInput(event);
    if (input) this.#send(input, true);
  }

  insertText(text: string): void {
    this.#send({ type: "insertText", text }, true);
  }

  async keepDialog(): Promise<void> {
    await this.#call((host, webContentsId) => host.dockedViewKeepDialog({ webContentsId }));
  }

  async answerDialog(accept: boolean, promptText?: string): Promise<void> {
    await this.#call((host, webContentsId) => host.dockedViewAnswerDialog({ webContentsId, accept, promptText }));
  }

  async chooseFiles(files: readonly File[]): Promise<void> {
    const read = await readFiles(files);
    succeeded(await this.#call((host, webContentsId) => host.dockedViewChooseFiles({ webContentsId, files: read })));
  }

  /**
   * Nobody waits for a drop, so a failure leaves as an event instead of a rejection.
   */
  async #drop(files: readonly File[], place: { x: number; y: number }): Promise<void> {
    try {
      const read = await readFiles(files);
      succeeded(await this.#call((host, webContentsId) => host.dockedViewDropFiles({ webContentsId, files: read, ...place })));
    } catch (error) {
      this.#dispatch("drop-failed", { error: reasonOf(error) });
    }
  }

  /**
   * Unlike `#call` this opens no page: without a view the input is dropped. `isMade` marks input
   * that came from code and not from the surface, and is left out otherwise.
   */
  #send(event: ViewInputEvent, isMade = false): void {
    this.#view?.tell((host, webContentsId) => host.dockedViewInput({ webContentsId, event, ...(isMade && { isMade }) }));
  }

  #call<Answer>(operation: (host: DockedViewOperations, webContentsId: number) => Promise<Answer>): Promise<Answer> {
    return this.#openView().call(operation);
  }

  /**
   * Doesn't reject when the step fails, so `reload`, `stop`, `goBack` and `goForward` don't
   * either.
   */
  async #travel(step: "back" | "forward" | "reload" | "stop"): Promise<void> {
    await this.#call((host, webContentsId) => host.dockedViewHistory({ webContentsId, step })).catch(() => {});
  }

  #run(request: Omit<RunViewScript, "webContentsId">): Promise<unknown> {
    return runScript(this.#openView(), request);
  }

  #follow({ visible, density, ...pane }: Showing): void {
    const page = fitPage(pane, density);
    // As by a keyboard that comes up on the screen.
    const isCutWhileWriting = page.height < this.#fittedPage.height && document.activeElement === this;
    // Stored only after the comparison above, which needs the old height: 800 before and 450 now,
    // with the focus here, counts as cut while writing.
    this.#fittedPage = page;
    this.#isVisible = visible;
    this.#surface.fit(page);
    // A page that closed itself opens again when asked to, not when its element changes.
    if (!this.#view?.isClosed) this.#show();
    if (isCutWhileWriting) void this.#run({ script: toPageScript(keepFocusInView, []), world: "agent" }).catch(() => {});
  }

  #show(): void {
    const { width, height, density } = this.#fittedPage;
    const showing = { visible: this.#isVisible, width, height, density };
    this.#openView().tell((host, webContentsId) => host.dockedViewShow({ ...showing, webContentsId }));
  }

  /** The page there is, else a new one at the last address. */
  #openView(): HostedView {
    // A closed view stays in the field until another replaces it, and `getURL` still reads the
    // last address from it.
    if (this.#view && !this.#view.isClosed) return this.#view;
    const { width, height } = this.#fittedPage;
    // Only a first opening takes `adopt` and asks for `opensanew`; each later one opens anew. "12"
    // adopts page 12, while a missing value, "0" or "abc" gives null.
    const isFirst = !this.#view && this.#url === null;
    const origin = {
      url: this.getURL() || "about:blank",
      partition: this.getAttribute("partition") ?? "",
      allowPopups: this.hasAttribute("allowpopups"),
      opensAnew: !isFirst || this.hasAttribute("opensanew"),
      adopt: isFirst ? Number(this.getAttribute("adopt")) || null : null,
      width,
      height,
    };
    // The callbacks use `view` and `pickers`, which are set only after the constructor returns, so
    // they must not run during it.
    const view = new HostedView(origin, {
      onAttached: (webContentsId, isNew) => {
        this.#surface.canvas.restart();
        // Size and visibility are told at each attaching, since a restarted host may not know
        // them.
        this.#show();
        void pickers.attend();
        if (isNew) this.#dispatch("did-attach", { webContentsId });
      },
      onEvent: (event) => {
        this.#hear(event);
        if (event.type === "did-navigate") void pickers.attend();
      },
      onNotice: (notice) => this.#surface.showNotice(notice),
      onClosed: () => this.#dispatch("close", null),
      onPicture: async (picture) => {
        await this.#surface.canvas.draw(picture).catch(() => {});
        // Told only when the drawing has ended, and also when it failed.
        view.tell((host, webContentsId) => host.dockedViewPictureDrawn({ webContentsId, picture: picture.number }));
      },
    });
    // Bound to this view: `#run` would take whichever one stands by then, or open another.
    const pickers = new PagePickers(this.#surface.element, (script, timeoutMs) => runScript(view, { script, timeoutMs, world: "agent" }));
    return (this.#view = view);
  }

  #hear(event: DockedViewEvent): void {
    const { type, webContentsId: _, ...detail } = event;
    if (event.type === "cursor") this.#surface.showCursor(event.cursor);
    // As in any browser, a page reaches the owner's clipboard only while the owner works in it.
    const isOwnerActive = document.activeElement === this && navigator.userActivation.isActive;
    if (event.type === "copied" && isOwnerActive) void copyText(event.text).catch(() => {});
    this.#dispatch(type, detail as DockedWebviewEvents[typeof type]);
    // Titles "A", "A", "B" in a row give two title events, each after its "state" event.
    if (event.type !== "state" || event.state.title === this.#title) return;
    this.#title = event.state.title;
    this.#dispatch("page-title-updated", { title: this.#title });
  }

  #dispatch<Type extends keyof DockedWebviewEvents>(type: Type, detail: DockedWebviewEvents[Type]): void {
    this.dispatchEvent(new CustomEvent(type, { detail }));
  }
}

async function runScript(view: HostedView, request: Omit<RunViewScript, "webContentsId">): Promise<unknown> {
  const run = (host: DockedViewOperations, webContentsId: number) => host.dockedViewRunScript({ ...request, webContentsId });
  return succeeded(await view.call(run)).result;
}

/**
 * The host reports a failure as an outcome; here it becomes an exception with the host's own
 * words, so the calling method rejects.
 */
function succeeded<Success>(outcome: Outcome<Success>): Success {
  if (!outcome.ok) throw new Error(outcome.error);
  return outcome;
}

/**
 * Keeps the order of the files. One that can't be read fails them all, so no part of a choice is
 * sent.
 */
function readFiles(files: readonly File[]): Promise<ChosenFiles["files"]> {
  return Promise.all(files.map(async (file) => ({ name: file.name, base64: await toBase64(file) })));
}

async function toBase64(file: File): Promise<string> {
  const address = await toDataUrl(file).catch(() => {
    throw new Error(`${file.name} can't be read.`);
  });
  // Of `data:text/plain;base64,SGk=` only `SGk=` is left.
  return address.slice(address.indexOf(",") + 1);
}

// Defining a name twice throws, so when the module is loaded again the first class stays.
if (!customElements.get("docked-webview")) customElements.define("docked-webview", DockedWebview);
