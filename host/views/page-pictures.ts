import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { pictureHeaderBytes } from "#common/operations/docked-view-operations.ts";
import type { DevToolsSession } from "../browser/page-session.ts";
import type { PictureLimits } from "../browser/take-still.ts";

type Picture = Pick<Protocol.Page.ScreencastFrameEvent, "data" | "metadata">;

/** A page as its owner sees it: `density` is how many points of his screen there are for one of the page. */
export interface ShownPage {
  width: number;
  height: number;
  density: number;
}

const retryMs = 50;
const restMs = 150;
/** Longer than a cursor stands between two blinks: else it would cost a still each time, for as long as a field has the focus. */
const longestRestMs = 600;
/** What stands still beside something that always moves gets sharp after this time. */
const longestMotionMs = 2000;
const confirmationMs = 1000;

/**
 * Sends pictures of a page while somebody looks: a stream as fast as the page is drawn, no finer than the page itself, and
 * at rest a still with all that the owner's screen can show. The still also makes up for a last picture that the browser
 * keeps back or sends too early.
 */
export class PagePictures {
  readonly #session: DevToolsSession;
  readonly #viewId: number;
  readonly #send: (picture: Uint8Array) => void;
  readonly #takeStill: (limits: PictureLimits) => Promise<Picture | null>;
  /** Each showing is an object of its own. */
  #wanted: { page: ShownPage } | null = null;
  #running: { page: ShownPage } | null = null;
  #isBusy = false;
  #underWay: { picture: number; streamId: number }[] = [];
  #lastPicture = 0;
  #lastData = "";
  #rest: NodeJS.Timeout | undefined;
  /** How often a still has been found to be due. */
  #dues = 0;
  /** Grows with each still that only makes up for a lost picture, until the owner does something. */
  #restMs = restMs;
  #isTakingStill = false;
  #stillAt = 0;

  constructor(
    session: DevToolsSession,
    viewId: number,
    send: (picture: Uint8Array) => void,
    takeStill: (limits: PictureLimits) => Promise<Picture | null>,
  ) {
    this.#session = session;
    this.#viewId = viewId;
    this.#send = send;
    this.#takeStill = takeStill;
    session.on("Page.screencastFrame", (picture) => {
      this.#underWay.push({ picture: this.#lastPicture + 1, streamId: picture.sessionId });
      this.#pass(picture, false);
      this.#expectRest();
    });
    session.on("Page.frameNavigated", () => this.#expectRest());
    session.on("Page.loadEventFired", () => this.#expectRest());
  }

  /** The same object again starts no new stream. But the page may have got its size only now. */
  show(page: ShownPage | null): void {
    if (page === (this.#wanted?.page ?? null)) return this.#expectRest();
    this.#wanted = page && { page };
    void this.#follow();
  }

  /** The window has drawn this picture, and with it all before. */
  drawn(picture: number): void {
    const isDrawn = (sent: { picture: number }) => sent.picture <= picture;
    for (const { streamId } of this.#underWay.filter(isDrawn)) {
      this.#session.send("Page.screencastFrameAck", { sessionId: streamId }).catch(() => {});
    }
    this.#underWay = this.#underWay.filter((sent) => !isDrawn(sent));
  }

  /** The owner has done something: a still that is about to be taken would hold up what the page answers. */
  expectChange(): void {
    this.#restMs = restMs;
    if (this.#rest) this.#expectRest();
  }

  /** Nothing else starts or stops the stream: the browser refuses a second one. */
  async #follow(): Promise<void> {
    if (this.#isBusy) return;
    this.#isBusy = true;
    while (this.#running !== this.#wanted) {
      const wanted = this.#wanted;
      this.#underWay = [];
      this.#lastData = "";
      await this.#session.send("Page.stopScreencast").catch(() => {});
      if (!wanted || (await this.#start(wanted.page))) this.#running = wanted;
      // The browser refuses while the page is on its way to another site.
      else await sleep(retryMs);
    }
    // Of a page that stands still, a new stream may give no picture at all.
    this.#expectRest();
    this.#isBusy = false;
  }

  #start({ width, density }: ShownPage): Promise<boolean> {
    const limits = jpegOf(Math.round(width * Math.min(1, density)));
    // One is drawn while the next is on its way and another is made. Then the newest waits in the browser.
    return this.#session.send("Page.startScreencast", { ...limits, maxFramesInFlight: 3, sendLastFrame: true }).then(() => true, () => false);
  }

  /** Whatever changes while a still is taken makes another one due. */
  #expectRest(): void {
    this.#dues += 1;
    clearTimeout(this.#rest);
    this.#rest = undefined;
    if (!this.#wanted) return;
    const isFine = this.#wanted.page.density > 1;
    const pauseMs = isFine ? Math.min(restMs, Math.max(0, this.#stillAt + longestMotionMs - performance.now())) : this.#restMs;
    this.#rest = setTimeout(() => void this.#passStill(), pauseMs);
  }

  async #passStill(): Promise<void> {
    this.#rest = undefined;
    const showing = this.#wanted;
    if (!showing || this.#isTakingStill) return;
    const { width, density } = showing.page;
    const before = this.#dues;
    this.#isTakingStill = true;
    this.#stillAt = performance.now();
    this.#restMs = Math.min(2 * this.#restMs, longestRestMs);
    // On a screen of broken density, pages are a little larger than asked for.
    const still = await this.#takeStill(jpegOf(density > 1 ? undefined : Math.round(width * density))).catch(() => null);
    this.#isTakingStill = false;
    // The page has moved meanwhile, or gave none in time.
    if (!still || this.#dues !== before) this.#expectRest();
    if (still && showing === this.#wanted && still.data !== this.#lastData) this.#pass(still, true);
  }

  #pass({ data, metadata }: Picture, isStill: boolean): void {
    const picture = ++this.#lastPicture;
    this.#lastData = data;
    const message = Buffer.alloc(pictureHeaderBytes + Buffer.byteLength(data, "base64"));
    const { deviceWidth, deviceHeight, monotonicTimestamp = performance.now() / 1000 } = metadata;
    message.writeUInt32BE(this.#viewId, 0);
    message.writeUInt32BE(picture, 4);
    message.writeFloatBE(deviceWidth, 8);
    message.writeFloatBE(deviceHeight, 12);
    message.writeDoubleBE(monotonicTimestamp, 16);
    message.writeUInt32BE(Number(isStill), 24);
    message.write(data, pictureHeaderBytes, "base64");
    this.#send(message);
    // One that got lost would hold up all that follow.
    setTimeout(() => this.drawn(picture), confirmationMs).unref();
  }
}

/** In the page's own size where there is no limit. The height follows: where it is a fraction, a limit would shrink the picture. */
function jpegOf(maxWidth?: number): PictureLimits {
  return { format: "jpeg", quality: 80, maxWidth };
}
