import { setTimeout as sleep } from "node:timers/promises";
import { keepNewest } from "#common/keep-newest.ts";
import { breakSockets } from "./break-sockets.ts";
import { Heartbeats } from "./heartbeats.ts";
import type { DevToolsSession } from "./page-session.ts";
import { soon } from "./soon.ts";
import { describeBytes, textIn } from "./text-in-bytes.ts";

export interface SentMessage {
  method: "SEND";
  url: string;
  body: string;
  /** The protocol's own sign of life. */
  isHeartbeat?: boolean;
  /** Nobody could say what it does. */
  isUnreadable?: boolean;
}

/** Where a message waits. */
export type MessageGate = Pick<SocketGate, "isClosed" | "answer">;

/** Who decides about what wants to leave while the gate is closed. */
export interface SocketKeeper {
  receiveMessage(message: SentMessage): void;
  /** A new socket was kept out: `letIn` allows the page to try again, as most do by themselves. */
  receiveOpening(url: string): void;
}

const everySocket = "ws{s}?://*:*/*";
/** Bytes in a second: nothing gets out. */
const standstill = 0.001;
/** A busy page answers late. */
const longestBreakingMs = 10_000;
const longestClosingMs = 2000;
const longestEmptyingMs = 500;
/** Some pages send the same again as soon as they are connected. */
const longestPauseMs = 60_000;

const mostPlaces = 100;
/** Where pages have opened sockets before anybody kept them from it: many break off, and are opened anew. */
const openedPlaces = new Set<string>();

/** What a page sends through its sockets can't be stopped, but the browser can be so slow that it waits. */
export class SocketGate {
  readonly #reload: (prepare: () => Promise<void>) => void;
  readonly #sessions = new Set<DevToolsSession>();
  readonly #addresses = new Map<string, string>();
  readonly #heartbeats = new Heartbeats();
  #isClosed = false;
  /** New sockets are kept out, as their address alone can say something. */
  #isShutToNew = false;
  /** Where they have been allowed meanwhile. */
  readonly #allowedPlaces = new Set<string>();
  #isOldBrowser = false;
  /** Nobody could judge its messages one by one. */
  #isUnreadable = false;
  /** Messages that wait for an answer, each with where. */
  readonly #undecided = new Map<SentMessage, { session: DevToolsSession; requestId: string }>();
  /** A message was refused: it is gone only with its connection. */
  #isStuck = false;
  #isBreaking = false;
  #breaks = 0;

  /** `reload` loads the page anew: only that rids it of what waits in its workers. Where it does so, it is to call `prepare` before. */
  constructor(reload: (prepare: () => Promise<void>) => void) {
    this.#reload = reload;
  }

  get canClose(): boolean {
    return !this.#isOldBrowser && !this.#isUnreadable;
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession, keeper: SocketKeeper): void {
    this.#sessions.add(session);
    this.#heartbeats.hear(session);
    session.on("Network.webSocketCreated", ({ requestId, url }) => {
      this.#addresses.set(requestId, url);
      const place = placeOf(url);
      if (!this.#isShutToNew) notePlace(place);
      else if (!openedPlaces.has(place) && !this.#allowedPlaces.has(place)) keeper.receiveOpening(url);
    });
    session.on("Network.webSocketClosed", ({ requestId }) => {
      this.#addresses.delete(requestId);
      for (const [message, place] of this.#undecided) if (place.requestId === requestId) this.#undecided.delete(message);
    });
    session.on("Network.webSocketFrameSent", ({ requestId, response: { opcode, payloadData: text } }) => {
      if (opcode !== 1 && opcode !== 2) return;
      // What breaks it off.
      if (this.#isStuck && opcode === 2 && text === "") return;
      const bytes = Buffer.from(opcode === 2 ? text : "", "base64");
      const readable = opcode === 1 ? text : textIn(bytes);
      const isUnreadable = readable === null;
      this.#isUnreadable ||= isUnreadable;
      const message: SentMessage = { method: "SEND", url: this.#addresses.get(requestId) ?? "", body: readable ?? describeBytes(bytes), isHeartbeat: this.#heartbeats.include(requestId, text), isUnreadable };
      if (this.#isClosed) this.#undecided.set(message, { session, requestId });
      keeper.receiveMessage(message);
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#beginPage();
    });
    if (this.#isClosed) void this.#limit([session]);
  }

  async close(): Promise<void> {
    if (this.#isClosed || !this.canClose) return;
    this.#isClosed = true;
    await this.#limit();
  }

  /** Closes it to new sockets, too. */
  async shutToNew(): Promise<void> {
    if (!this.canClose) return;
    [this.#isClosed, this.#isShutToNew] = [true, true];
    this.#allowedPlaces.clear();
    await this.#limitSoon();
  }

  /** To be called before another page begins: what it opens while it loads is free. */
  async openToNew(): Promise<void> {
    if (!this.#isShutToNew) return;
    this.#isShutToNew = false;
    await this.#limitSoon();
  }

  async letIn(url: string): Promise<void> {
    this.#allowedPlaces.add(placeOf(url));
    if (this.#isShutToNew) await this.#limitSoon();
  }

  open(): void {
    if (!this.#isClosed) return;
    [this.#isClosed, this.#isShutToNew] = [false, false];
    // What nobody has allowed must not leave now.
    if (this.#undecided.size > 0) this.#refuse();
    if (!this.#isStuck) void this.#limit();
    // A page that stood still may answer by now. Loaded anew, it would take with it what the owner begins there, and could send the same again.
    else if (!this.#isBreaking) void this.#breakOff(false);
  }

  /** To be called for each message that was sent while it is closed. All that waits leaves together. */
  async answer(message: SentMessage, isAllowed: boolean): Promise<void> {
    if (!this.#isClosed || !this.#undecided.has(message)) return;
    if (!isAllowed) return this.#refuse();
    this.#undecided.delete(message);
    // One right after the other: what has waited leaves, and nothing else.
    if (this.#undecided.size === 0 && !this.#isStuck) await Promise.all([this.#limit(this.#sessions, false), this.#limit()]);
  }

  #refuse(): void {
    if (this.#isStuck) return;
    this.#isStuck = true;
    void this.#breakOff();
  }

  /** The page stays as it is, with what the owner has written there, and nothing that has led to it is done again. */
  async #breakOff(mayReload = true): Promise<void> {
    this.#isBreaking = true;
    if (this.#breaks > 0) await sleep(Math.min(2 ** this.#breaks * 100, longestPauseMs), undefined, { ref: false });
    this.#breaks++;
    const sessions = new Set([...this.#undecided.values()].map(({ session }) => session));
    await Promise.race([Promise.all([...sessions].map((session) => breakSockets(session).catch(() => {}))), sleep(longestBreakingMs, undefined, { ref: false })]);
    const isGone = await soon(() => this.#undecided.size === 0 || undefined, longestClosingMs);
    this.#isBreaking = false;
    if (!this.#isStuck) return;
    if (!isGone) return mayReload ? this.#reload(() => this.#emptyFrames()) : undefined;
    this.#isStuck = false;
    await this.#limit();
  }

  /** A frame from another site would lose its limits before its sockets, as its page is loaded anew, and what waits there would leave. */
  async #emptyFrames(): Promise<void> {
    const expression = `typeof window === "object" && window !== top && new Promise(() => location.replace("about:blank"))`;
    const emptied = [...this.#sessions].map((session) => session.send("Runtime.evaluate", { expression, awaitPromise: true }).catch(() => {}));
    await Promise.race([Promise.all(emptied), sleep(longestEmptyingMs, undefined, { ref: false })]);
  }

  #beginPage(): void {
    const wasStuck = this.#isStuck;
    this.#undecided.clear();
    this.#isStuck = false;
    this.#breaks = 0;
    if (wasStuck && !this.#isClosed) void this.#limit();
    this.#isUnreadable = false;
  }

  /** With each change of its limits, the browser lets go what waits. Once that is decided about, they are told anew. */
  async #limitSoon(): Promise<void> {
    if (this.#undecided.size === 0 && !this.#isStuck) await this.#limit();
  }

  async #limit(sessions: Iterable<DevToolsSession> = this.#sessions, isLimited = this.#isClosed): Promise<void> {
    const conditions = { latency: 0, downloadThroughput: -1, uploadThroughput: standstill };
    const free = this.#isShutToNew ? [...openedPlaces, ...this.#allowedPlaces].map((place) => ({ urlPattern: place, ...conditions })) : [];
    const matchedNetworkConditions = isLimited ? [...free, { urlPattern: everySocket, ...conditions, offline: this.#isShutToNew }] : [];
    await Promise.all([...sessions].map(async (session) => {
      const problem = await session.send("Network.emulateNetworkConditionsByRule", { matchedNetworkConditions }).then(() => "", String);
      // A frame or a worker may be gone.
      if (problem.includes("wasn't found")) [this.#isOldBrowser, this.#isClosed] = [true, false];
      else if (problem) this.#sessions.delete(session);
    }));
  }
}

/** As a pattern: without what may differ each time, nor signs that mean something in a pattern. */
function placeOf(url: string): string {
  const { origin = "", pathname = "" } = URL.parse(url) ?? {};
  return origin + pathname.replace(/[^\w\-.~%/]+/g, "*");
}

function notePlace(place: string): void {
  openedPlaces.delete(place);
  openedPlaces.add(place);
  keepNewest(openedPlaces, mostPlaces);
}
