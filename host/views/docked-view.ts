import { setTimeout as pause } from "node:timers/promises";
import type { DockedViewEvent, ShowDockedView, ViewInputEvent } from "#common/operations/docked-view-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { BrowserPage } from "../browser/browser-page.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { agentWorldName } from "../page-driver/page-document.ts";
import { attachPageHands } from "../page-driver/attach-page-hands.ts";
import type { PageHands, PictureFormat } from "../page-driver/page-hands.ts";
import { LoadedParts, type WhenChanged } from "./loaded-parts.ts";
import { hearConsole } from "./page-console.ts";
import keepWrittenScript from "./keep-written.js?raw";
import { PageAnswers } from "./page-answers.ts";
import { PageDialogs } from "./page-dialogs.ts";
import { PageFileChooser } from "./page-file-chooser.ts";
import { PageNavigation } from "./page-navigation.ts";
import { PagePictures, type ShownPage } from "./page-pictures.ts";
import { PageRecorder } from "./page-recorder.ts";
import selectListsScript from "./select-lists.js?raw";
import type { ViewEvent } from "./view-event.ts";

export interface ViewOrigin {
  partition: string;
  url: string;
  /** Where its page begins, if it is sent to its address afterwards. */
  firstUrl?: string;
  allowsPopups: boolean;
  /** Its page was open before, and nobody has just asked for the address. */
  opensAnew?: boolean;
  window: PageWindow;
  /** The view whose page opened this one. */
  opener?: DockedView;
}

const writingEvents = new Set(["keyDown", "insertText", "composition"]);
const stepLookMs = 100;
/** A page that hangs never leaves. */
const longestLeavingMs = 2000;
/** After so long, whoever writes into the page has come to a pause. */
const writingPauseMs = 2000;

/** One page, and the window of the studio that it belongs to. */
export class DockedView {
  readonly id: number;
  readonly origin: ViewOrigin;
  readonly hands: PageHands;
  readonly navigation: PageNavigation;
  readonly dialogs: PageDialogs;
  readonly fileChooser: PageFileChooser;
  readonly pictures: PagePictures;
  readonly answers: PageAnswers;
  readonly #page: BrowserPage;
  readonly #fetched: LoadedParts;
  #window: PageWindow;
  #leaveWindow: () => void;
  #shown: ShownPage = { width: 0, height: 0, density: 1 };
  #isVisible = false;
  #shownAt = 0;
  #hasDocument = false;
  /** When somebody has last written into the page, 0 if nobody has. */
  #writtenAt = 0;

  /** The page begins as soon as everything here listens to it. */
  constructor(id: number, page: BrowserPage, origin: ViewOrigin) {
    const { session } = page;
    const tell = (event: ViewEvent) => this.tell(event);
    this.id = id;
    this.origin = origin;
    this.#page = page;
    this.#fetched = new LoadedParts(page);
    this.#window = origin.window;
    this.#leaveWindow = origin.window.onClosed(() => void this.close(false));
    this.hands = attachPageHands(session, (listener) => page.eachFrame(listener), () => page.readClipboard(), page);
    if (origin.opener) this.hands.sending.follow(origin.opener.hands.sending);
    else this.hands.sending.expectLeaving(origin.url, origin.opensAnew);
    this.navigation = new PageNavigation(page, this.hands, origin.firstUrl ?? origin.url, tell);
    this.pictures = new PagePictures(session, id, (picture) => this.#window.sendPicture(picture), (limits) => page.takeStill(limits));
    this.dialogs = new PageDialogs(session, () => this.#isVisible, tell);
    this.fileChooser = new PageFileChooser(page, tell, () => this.hands.sending.giveToOwner());
    this.answers = new PageAnswers(session);
    hearConsole(session, tell, new PageRecorder(page));
    page.eachFrame((frame) => {
      frame.send("Page.addScriptToEvaluateOnNewDocument", {
        source: `${selectListsScript}\n${keepWrittenScript}`, worldName: agentWorldName, runImmediately: true,
      }).catch(() => {});
    });
    this.hands.onReport((report) => {
      if (report.type !== "address" && report.type !== "title") this.tell(report);
    });
    session.on("Page.domContentEventFired", () => {
      this.#hasDocument = true;
      this.#writtenAt = 0;
    });
    // A window that was opened for a file alone closes at once.
    const downloader = () => (this.#hasDocument ? this : origin.opener ?? this);
    page.onDownload((progress) => downloader().tell({ type: "download", ...progress }), (url, name) => this.hands.sending.judgeFile(url, name));
    session.on("Inspector.targetCrashed", () => page.close());
    void page.ended.then(() => this.#end());
    page.begin();
  }

  get targetId(): string {
    return this.#page.targetId;
  }

  get session(): DevToolsSession {
    return this.#page.session;
  }

  get url(): string {
    return this.navigation.state.url;
  }

  /** When the page was last asked for, or told its server something. */
  get toldAt(): number {
    return this.#fetched.toldAt;
  }

  /** When it was last made visible; 0 for a view that never was. */
  get shownAt(): number {
    return this.#shownAt;
  }

  get window(): PageWindow {
    return this.#window;
  }

  tell(event: ViewEvent): void {
    this.#window.sendEvent("onDockedViewEvent", { webContentsId: this.id, ...event } as DockedViewEvent);
  }

  moveTo(window: PageWindow): void {
    this.#leaveWindow();
    this.#window = window;
    this.#leaveWindow = window.onClosed(() => void this.close(false));
    // Pictures may have got lost: the window asks for them anew.
    this.pictures.show(null);
    this.dialogs.ask(true);
  }

  async show({ visible, ...page }: Omit<ShowDockedView, "webContentsId">): Promise<Outcome> {
    const [before, wasVisible] = [this.#shown, this.#isVisible];
    this.#isVisible = visible;
    if (visible) this.#shownAt = performance.now();
    try {
      if (visible !== wasVisible || page.width !== before.width || page.height !== before.height || page.density !== before.density) {
        this.#shown = page;
        // On its way to another screen, the page is smaller for a moment.
        if (page.density !== before.density) this.pictures.show(null);
        await this.#place();
      }
    } catch (error) {
      return { ok: false, error: reasonOf(error) };
    }
    // Another call may have overtaken this one.
    this.pictures.show(this.#isVisible ? this.#shown : null);
    return { ok: true };
  }

  /** As large as the page, and without the secrets that it shows. */
  async capture(format: PictureFormat = "png"): ReturnType<PageHands["capture"]> {
    await this.#beDrawn();
    const { width: maxWidth, density } = this.#shown;
    const capture = async () => {
      // The browser's screenshots have all points of a dense screen.
      const still = density > 1 ? await this.#page.takeStill({ format, maxWidth }) : null;
      return still ? { ok: true, dataUrl: `data:image/${format};base64,${still.data}` } as const : this.hands.capture(format);
    };
    return this.#page.withoutSecrets(capture).catch((error: unknown) => ({ ok: false, error: reasonOf(error) }));
  }

  async takeSmallPicture(maxWidth: number): Promise<Buffer | null> {
    await this.#beDrawn();
    return this.#page.takeSmallPicture(maxWidth);
  }

  dispatch(event: ViewInputEvent, isMade?: boolean): void {
    if (event.type !== "mouseMove") this.pictures.expectChange();
    if (writingEvents.has(event.type)) this.#writtenAt = performance.now();
    this.hands.dispatch(event, isMade);
    // A browser does so by itself only for keys that reach its own window.
    if (event.type === "keyDown" && event.key === "Escape") this.session.send("Runtime.evaluate", { expression: "document.fullscreenElement && document.exitFullscreen()" }).catch(() => {});
  }

  async load(url: string, opensAnew = false): Promise<Outcome> {
    const { sending } = this.hands;
    sending.expectLeaving(url, opensAnew);
    const outcome = await this.dialogs.leave(() => this.navigation.load(url));
    // The agent is about to close it: nobody could hold any more what the page has sent as it was left.
    if (url === "about:blank" && sending.isAtWork) await sending.awaitHeld();
    return outcome;
  }

  travel(step: "back" | "forward" | "reload" | "stop"): Promise<Outcome> {
    if (step !== "stop") this.hands.sending.expectLeaving();
    return this.navigation.travel(step, (go) => this.dialogs.leaveByHistory(go));
  }

  /** Loads the page again if it still shows what stood in its files before they changed. `isNote`: what the owner has written there counts for more. */
  async renew(whenChanged: WhenChanged, isNote = false): Promise<void> {
    const isBeingWrittenIn = () => this.#writtenAt > 0 && performance.now() - this.#writtenAt < writingPauseMs;
    while (this.hands.sending.isAtWork || this.#fetched.isNextUnderWay || isBeingWrittenIn()) await pause(stepLookMs, undefined, { ref: false });
    if (!(isNote && this.#writtenAt > 0) && this.#fetched.areOutdated(whenChanged)) await this.travel("reload");
  }

  /** `canAsk`: somebody is still there to judge what it sends. */
  async close(canAsk = true): Promise<void> {
    this.dialogs.expectLeaving();
    if (this.hands.sending.mayActOnLeaving) await this.#leavePage(canAsk);
    this.#page.close();
  }

  /** Many a page sends a letter, or saves, only as it is left, and nobody can hold what it sends while it closes. */
  async #leavePage(canAsk: boolean): Promise<void> {
    const { sending } = this.hands;
    if (!canAsk) sending.answer(false);
    await Promise.race([this.load("about:blank"), pause(longestLeavingMs, undefined, { ref: false })]);
    await sending.awaitAnswers();
  }

  /** While nobody watches it, the browser doesn't draw a page that lies behind another one of its window. */
  async #beDrawn(): Promise<void> {
    if (!this.#isVisible && this.#shown.width > 0) await this.#place().catch(() => {});
  }

  #place(): Promise<void> {
    const { density, ...size } = this.#shown;
    return this.#page.place({ ...size, density: Math.max(1, density), isWatched: this.#isVisible });
  }

  #end(): void {
    this.#leaveWindow();
    // Windows that the page has opened may still be held.
    this.hands.sending.close();
    this.pictures.show(null);
    this.tell({ type: "destroyed", hasCrashed: this.#page.hasCrashed });
  }
}
