import type { AppReading, AppSignal } from "#bots/apps/page/connect-app.ts";
import { appFramePage, appFramePath, appFrameReady } from "#common/bots/app-frame.ts";
import { pause } from "#common/pause.ts";
import { notePastesHere } from "#conversation/session/pastes-here.ts";
import { keepFocusFrom } from "./keep-focus-from.ts";
import { saveAppFile } from "./save-app-file.ts";

export interface AppFrameOptions {
  /** It serves the page that takes an app, and closes it off better than the page can itself. */
  hasHost: boolean;
  /** The page to show. */
  load(): Promise<string>;
  /** Its owner has pressed something in the app that sends this. */
  onPrompt(prompt: string): void;
  /** Its owner has pressed a button there that needs the studio. */
  onErrand(errand: unknown): void;
  /** What the app asks of the database. `isOwners` tells whether its owner has just pressed something there. */
  onRequest(request: { type: string }, isOwners: () => Promise<boolean>): void;
  /** It leaves its page again and again, or lets nobody work. It isn't heard any more. */
  onGivenUp(): void;
}

/** So long after a press, what the page sends may come of it. */
const pressCountsMs = 5000;
/** A signal of the frame takes its own way, and may come later than its message: on a busy machine, by half a second. */
const longestSignalMs = 800;
const lookAgainMs = 40;
const readingMs = 1500;
const redrawMs = 300;
const longestRedrawMs = 10_000;
const beatMs = 2000;
/** A page that is busy for longer counts as gone. */
const mostMissedBeats = 5;
/** The empty page's own, and that of the app written over it. */
const usualLoads = 2;
const mostStarts = 4;
const startsWithinMs = 30_000;
/** A page can send more than the studio can take, which then does nothing else. A long list comes in one message. */
const mostWork = 10_000;
const workOfMessage = 10;
const workWithinMs = 5000;

/** An app's page in its closed frame: gives it what it shows, and hears what it wants. Who speaks is told by the frame alone. */
export class AppFrame {
  readonly #frame: HTMLIFrameElement;
  readonly #options: AppFrameOptions;
  readonly #focus: ReturnType<typeof keepFocusFrom>;
  readonly #stops: (() => void)[];
  #port: MessagePort | null = null;
  /** Of the empty page that is on its way: an app could say that it is the empty page, and be given the port. */
  #key = "";
  #readings: ((reading: AppReading) => void)[] = [];
  #pressedAt = -Infinity;
  /** Since the empty page has come. */
  #loads = 0;
  #missedBeats = 0;
  #redrawing: ReturnType<typeof setTimeout> | undefined;
  #redraws: number[] = [];
  #starts: number[] = [];
  #work = { since: 0, amount: 0 };

  constructor(frame: HTMLIFrameElement, options: AppFrameOptions) {
    this.#frame = frame;
    this.#options = options;
    const hear = ({ source, data }: MessageEvent<unknown>) => {
      if (source !== frame.contentWindow) return;
      const requests: unknown[] = Array.isArray(data) ? data : [data];
      if (!this.#isBearable(requests.length)) return this.#giveUp();
      for (const request of requests) void this.#hear(request);
    };
    const noteLoad = () => {
      this.#loads += 1;
      if (this.#port && this.#loads > usualLoads) this.#startAgain();
    };
    const beat = setInterval(() => this.#beat(), beatMs);
    addEventListener("message", hear);
    frame.addEventListener("load", noteLoad);
    this.#focus = keepFocusFrom(frame, () => this.#giveUp());
    this.#stops = [
      () => clearInterval(beat),
      () => clearTimeout(this.#redrawing),
      () => removeEventListener("message", hear),
      () => frame.removeEventListener("load", noteLoad),
      () => this.#port?.close(),
      this.#focus.stop,
    ];
    this.start();
  }

  /** Shows the page anew. */
  start(): void {
    this.#port?.close();
    this.#port = null;
    // Phones have no `randomUUID` on a plain address.
    this.#key = `?${crypto.getRandomValues(new Uint32Array(4)).join("-")}`;
    if (this.#options.hasHost) this.#frame.src = appFramePath + this.#key;
    else this.#frame.srcdoc = appFramePage(`"${this.#key}"`);
  }

  stop(): void {
    for (const stop of this.#stops) stop();
  }

  /** Tells the app what has changed in the database. */
  tell(change: object): void {
    if (this.#port) this.#frame.contentWindow?.postMessage(change, "*");
  }

  /** Null while the app isn't there, or too busy to answer. */
  read(): Promise<AppReading | null> {
    const port = this.#port;
    if (!port) return Promise.resolve(null);
    return new Promise((resolve) => {
      this.#readings.push(resolve);
      setTimeout(() => resolve(null), readingMs);
      port.postMessage("read");
    });
  }

  async #hear(data: unknown): Promise<void> {
    if (typeof data === "string" && data.startsWith(appFrameReady)) {
      // Without the key, the page has loaded itself again, or pretends to.
      return this.#key && data.endsWith(this.#key) ? this.#give() : this.#startAgain();
    }
    const { type, prompt, errand, file } = (data ?? {}) as { type?: unknown; prompt?: unknown; errand?: unknown; file?: unknown };
    if (typeof type !== "string") return;
    if (type === "daravor_app_outdated") this.#startSoon();
    else if (type.startsWith("DARAVOR_")) this.#options.onRequest({ ...(data as object), type }, () => this.#awaitPress());
    else if (type === "daravor_workspace_prompt" && typeof prompt === "string" && prompt.trim()) {
      if (await this.#usePress()) this.#options.onPrompt(prompt.trim());
    } else if (type === "daravor_errand" && (await this.#usePress())) this.#options.onErrand(errand);
    // One press may save a list and its sums.
    else if (type === "daravor_file" && (await this.#awaitPress())) saveAppFile(file);
  }

  /** Whether its owner has just pressed something there. Each press is good for one thing. */
  async #usePress(): Promise<boolean> {
    await this.#awaitPress();
    // Others may have waited for the same one.
    if (!this.#isPressed()) return false;
    this.#pressedAt = -Infinity;
    return true;
  }

  async #awaitPress(): Promise<boolean> {
    const askedAt = Date.now();
    while (!this.#isPressed() && Date.now() - askedAt < longestSignalMs) await pause(lookAgainMs);
    return this.#isPressed();
  }

  async #give(): Promise<void> {
    const key = this.#key;
    this.#loads = 0;
    this.#missedBeats = 0;
    const html = await this.#options.load();
    // Started anew meanwhile, the frame may hold an app by now, which must not get another's port.
    if (key !== this.#key) return;
    this.#key = "";
    const { port1, port2 } = new MessageChannel();
    this.#port?.close();
    this.#port = port1;
    port1.onmessage = ({ data }: MessageEvent<AppSignal>) => this.#take(data);
    this.#frame.contentWindow?.postMessage(html, "*", [port2]);
  }

  #take(signal: AppSignal): void {
    this.#missedBeats = signal === "asking" ? -Infinity : 0;
    if (signal === "insisting") return this.#giveUp();
    if (typeof signal === "object" && "pasted" in signal) return notePastesHere([signal.pasted]);
    if (typeof signal === "object") {
      for (const resolve of this.#readings.splice(0)) resolve(signal);
      return;
    }
    if (signal === "clicked") this.#focus.allow();
    const isPress = signal === "clicked" || signal === "entered";
    if (isPress && this.#focus.isAllowed()) this.#pressedAt = Date.now();
  }

  #isPressed(): boolean {
    return Date.now() - this.#pressedAt < pressCountsMs && document.activeElement === this.#frame;
  }

  /** A page that has come in the app's place doesn't know of its port. */
  #beat(): void {
    if (!this.#port) return;
    if (this.#missedBeats >= mostMissedBeats) return this.#startAgain();
    this.#missedBeats += 1;
    this.#port.postMessage("beat");
  }

  /** Changes often come in numbers. Two windows with a page that changes something as it opens would draw each other anew for ever. */
  #startSoon(): void {
    const now = Date.now();
    this.#redraws = this.#redraws.filter((at) => now - at < startsWithinMs);
    clearTimeout(this.#redrawing);
    this.#redrawing = setTimeout(() => {
      this.#redraws.push(Date.now());
      this.start();
    }, Math.min(longestRedrawMs, redrawMs * 2 ** this.#redraws.length));
  }

  #startAgain(): void {
    // Many pages reload themselves when their owner has saved something.
    if (Date.now() - this.#pressedAt < pressCountsMs) return this.start();
    const now = Date.now();
    this.#starts = [...this.#starts.filter((at) => now - at < startsWithinMs), now];
    if (this.#starts.length < mostStarts) this.start();
    else this.#giveUp();
  }

  #isBearable(requests: number): boolean {
    const now = Date.now();
    if (now - this.#work.since > workWithinMs) this.#work = { since: now, amount: 0 };
    this.#work.amount += workOfMessage + requests;
    return this.#work.amount <= mostWork;
  }

  #giveUp(): void {
    this.stop();
    this.#frame.srcdoc = "";
    this.#options.onGivenUp();
  }
}
