import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { pictureHeaderBytes } from "#common/operations/docked-view-operations.ts";
import type { DevToolsSession } from "../browser/page-session.ts";

const stream = {
  format: "jpeg", quality: 80, maxWidth: 8192, maxHeight: 8192,
  // One picture is on its way while the next is made. Then the newest waits in the browser: none is lost or late.
  maxFramesInFlight: 2, sendLastFrame: true,
} as const;
const retryMs = 50;
const restMs = 150;

/** Sends pictures of a page while somebody looks, as fast as they are drawn there. */
export class PagePictures {
  readonly #session: DevToolsSession;
  readonly #viewId: number;
  readonly #send: (picture: Uint8Array) => boolean;
  #underWay: { picture: number; streamId: number }[] = [];
  #lastPicture = 0;
  #isShown = false;
  #isAnew = true;
  #rest: NodeJS.Timeout | undefined;

  constructor(session: DevToolsSession, viewId: number, send: (picture: Uint8Array) => boolean) {
    this.#session = session;
    this.#viewId = viewId;
    this.#send = send;
    session.on("Page.screencastFrame", (frame) => this.#pass(frame));
  }

  get areShown(): boolean {
    return this.#isShown;
  }

  show(isShown: boolean): void {
    if (isShown === this.#isShown) return;
    this.#isShown = isShown;
    clearTimeout(this.#rest);
    if (isShown) void this.#start();
    else this.#session.send("Page.stopScreencast").catch(() => {});
  }

  /** The page has drawn this picture, and with it all before. */
  drawn(picture: number): void {
    const isDrawn = (sent: { picture: number }) => sent.picture <= picture;
    for (const { streamId } of this.#underWay.filter(isDrawn)) {
      this.#session.send("Page.screencastFrameAck", { sessionId: streamId }).catch(() => {});
    }
    this.#underWay = this.#underWay.filter((sent) => !isDrawn(sent));
  }

  async #start(): Promise<void> {
    this.#underWay = [];
    this.#isAnew = true;
    while (this.#isShown) {
      // The browser refuses while the page is on its way to another site.
      const hasStarted = await this.#session.send("Page.startScreencast", stream).then(() => true, () => false);
      if (hasStarted) return;
      await sleep(retryMs);
    }
  }

  #pass({ data, metadata, sessionId }: Protocol.Page.ScreencastFrameEvent): void {
    const picture = ++this.#lastPicture;
    const message = Buffer.alloc(pictureHeaderBytes + Buffer.byteLength(data, "base64"));
    const { deviceWidth, deviceHeight } = metadata;
    [this.#viewId, picture, deviceWidth, deviceHeight].forEach((value, index) => message.writeUInt32BE(value, index * 4));
    message.write(data, pictureHeaderBytes, "base64");
    this.#underWay.push({ picture, streamId: sessionId });
    this.#send(message);
    // On a busy machine, the browser may keep back the last of several. It always gives one at the beginning.
    clearTimeout(this.#rest);
    if (!this.#isAnew) this.#rest = setTimeout(() => void this.#start(), restMs);
    this.#isAnew = false;
  }
}
