import { setTimeout as sleep } from "node:timers/promises";
import type { DownloadProgress } from "#common/operations/docked-view-operations.ts";
import type { ClipboardReader } from "./clipboard-reader.ts";
import { coverSecrets, type HideSecrets } from "./cover-secrets.ts";
import type { DevToolsPipe } from "./devtools-pipe.ts";
import type { Downloads } from "./downloads.ts";
import type { DevToolsSession } from "./page-session.ts";
import { layOpenGate } from "./request-gate.ts";
import type { SiteWorkers } from "./site-workers.ts";
import { takeStill, type PictureLimits } from "./take-still.ts";
import type { VirtualScreens, WindowPlace } from "./virtual-screens.ts";

/** What all pages of one browser share. */
export interface SharedInBrowser {
  pipe: DevToolsPipe;
  downloads: Downloads;
  clipboard: ClipboardReader;
  siteWorkers: SiteWorkers;
  screens: VirtualScreens;
  hideSecrets: HideSecrets;
}

const longestCoverMs = 5000;

/** One page of a browser. It waits until `begin`, so that nothing it does goes unheard. */
export class BrowserPage {
  readonly targetId: string;
  readonly session: DevToolsSession;
  /** Whoever sends the page elsewhere before that makes it crash. */
  readonly begun: Promise<void>;
  readonly ended: Promise<void>;
  readonly siteWorkers: SiteWorkers;
  readonly #pipe: DevToolsPipe;
  readonly #browser: DevToolsSession;
  readonly #downloads: Downloads;
  readonly #clipboard: ClipboardReader;
  readonly #screens: VirtualScreens;
  readonly #hideSecrets: HideSecrets;
  readonly #frames = new Map<string, DevToolsSession>();
  readonly #frameListeners: ((session: DevToolsSession) => void)[] = [];
  readonly #workers = new Map<string, DevToolsSession>();
  readonly #workerListeners: ((session: DevToolsSession) => void)[] = [];
  #settleBegun: () => void = () => {};
  #settleEnded: () => void = () => {};
  #hasCrashed = false;
  #lastPicture: Promise<unknown> = Promise.resolve();

  constructor(shared: SharedInBrowser, targetId: string, sessionId: string) {
    const { pipe, downloads, clipboard, siteWorkers, screens, hideSecrets } = shared;
    this.targetId = targetId;
    this.siteWorkers = siteWorkers;
    this.#clipboard = clipboard;
    this.#screens = screens;
    this.#hideSecrets = hideSecrets;
    this.#pipe = pipe;
    this.#browser = pipe.session();
    this.#downloads = downloads;
    this.begun = new Promise((resolve) => (this.#settleBegun = resolve));
    this.ended = new Promise((resolve) => (this.#settleEnded = resolve));
    // Whoever keeps the page may come too late: its first document is under way.
    layOpenGate(pipe.session(sessionId));
    this.session = this.#follow(sessionId);
    this.session.on("Inspector.targetCrashed", () => void (this.#hasCrashed = true));
  }

  /** Whether it ended, alone or with its browser, though nobody has closed it. */
  get hasCrashed(): boolean {
    return this.#hasCrashed;
  }

  /** Calls back for the page itself and for each frame of another site: those have sessions of their own. */
  eachFrame(listener: (session: DevToolsSession) => void): void {
    this.#frameListeners.push(listener);
    for (const session of this.#frames.values()) listener(session);
  }

  /** Calls back for each worker that belongs to this page alone. */
  eachWorker(listener: (session: DevToolsSession) => void): void {
    this.#workerListeners.push(listener);
    for (const session of this.#workers.values()) listener(session);
  }

  /** `mayStay` gets where it comes from, and its name. */
  onDownload(tell: (progress: DownloadProgress) => void, mayStay = async (_url: string, _name: string): Promise<boolean> => true): void {
    this.eachFrame((session) => session.on("Page.downloadWillBegin", (download) => this.#downloads.begin(download, tell, mayStay(download.url, download.suggestedFilename))));
  }

  begin(): void {
    this.session.send("Runtime.runIfWaitingForDebugger").then(this.#settleBegun, this.#settleBegun);
  }

  readClipboard(): Promise<string> {
    return this.#clipboard.read();
  }

  place(place: WindowPlace): Promise<void> {
    return this.#screens.place(this.targetId, place);
  }

  /** Opens or closes the window with the page's developer tools; answers whether it is open now. */
  async toggleDevTools(): Promise<boolean> {
    const { targetId } = this;
    const { targetId: tools } = await this.#browser.send("Target.getDevToolsTarget", { targetId });
    if (tools) await this.#browser.send("Target.closeTarget", { targetId: tools });
    else await this.#browser.send("Target.openDevTools", { targetId });
    return !tools;
  }

  /** Null when the page gives none in time. */
  async takeSmallPicture(maxWidth: number): Promise<Buffer | null> {
    const limits = { format: "jpeg", quality: 70, maxWidth, maxHeight: 2 * maxWidth } as const;
    const still = await this.withoutSecrets(() => this.takeStill(limits)).catch(() => null);
    return still && Buffer.from(still.data, "base64");
  }

  /** As the owner sees it. */
  takeStill(limits: PictureLimits): ReturnType<typeof takeStill> {
    return takeStill(this.#pipe, this.targetId, limits);
  }

  /** Takes a picture in which no secret can be read. Rejects when the page doesn't tell in time what it shows. */
  withoutSecrets<Picture>(take: () => Promise<Picture>): Promise<Picture> {
    // One after the other, or the first would uncover what the second still hides.
    const picture = this.#lastPicture.then(async () => {
      const covering = Promise.all([...this.#frames.values()].map((frame) => coverSecrets(frame, this.#hideSecrets).catch(() => [])));
      try {
        const covered = await inTime(covering);
        // It answers when the dots are drawn.
        if (covered.flat().length > 0) await inTime(this.session.send("Page.captureScreenshot", { format: "jpeg", quality: 1 }));
        return await take();
      } finally {
        void covering.then((covered) => covered.flat().forEach((show) => void show().catch(() => {})));
      }
    });
    this.#lastPicture = picture.catch(() => {});
    return picture;
  }

  close(): void {
    this.#browser.send("Target.closeTarget", { targetId: this.targetId }).catch(() => {});
  }

  /** For the browser to say, once the page is gone. */
  end(isWithBrowser: boolean): void {
    this.#hasCrashed ||= isWithBrowser;
    for (const sessionId of [...this.#frames.keys(), ...this.#workers.keys()]) this.#leave(sessionId);
    this.#settleEnded();
  }

  #follow(sessionId: string): DevToolsSession {
    const session = this.#pipe.session(sessionId);
    this.#frames.set(sessionId, session);
    session.on("Target.attachedToTarget", ({ sessionId: innerId, targetInfo }) => {
      const inner = targetInfo.type === "worker" ? this.#followWorker(innerId) : this.#follow(innerId);
      inner.send("Runtime.runIfWaitingForDebugger").catch(() => {});
    });
    session.on("Target.detachedFromTarget", (gone) => this.#leave(gone.sessionId));
    const filter = [{ type: "iframe" }, { type: "worker" }, { exclude: true }];
    session.send("Page.enable").catch(() => {});
    // A worker's first deed may be to open a socket.
    session.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter }).catch(() => {});
    for (const listener of this.#frameListeners) listener(session);
    return session;
  }

  #followWorker(sessionId: string): DevToolsSession {
    const session = this.#pipe.session(sessionId);
    this.#workers.set(sessionId, session);
    for (const listener of this.#workerListeners) listener(session);
    return session;
  }

  #leave(sessionId: string): void {
    this.#frames.delete(sessionId);
    this.#workers.delete(sessionId);
    this.#pipe.endSession(sessionId);
  }
}

function inTime<Answer>(answer: Promise<Answer>): Promise<Answer> {
  const limit = sleep(longestCoverMs, undefined, { ref: false }).then(() => {
    throw new Error("The page gave no picture in time.");
  });
  return Promise.race([answer, limit]);
}
