import type { DevToolsSession } from "./page-session.ts";

export interface SentMessage {
  method: "SEND";
  url: string;
  body: string;
}

const everySocket = "ws{s}?://*:*/*";
/** Bytes in a second: nothing gets out. */
const standstill = 0.001;
const longestUnreadable = 200;

/** What a page sends through its sockets can't be stopped, but the browser can be so slow that it waits. */
export class SocketGate {
  readonly #reload: () => void;
  readonly #sessions = new Set<DevToolsSession>();
  readonly #addresses = new Map<string, string>();
  #isClosed = false;
  #isOldBrowser = false;
  /** Nobody could judge its messages one by one. */
  #isUnreadable = false;
  /** How many messages wait for an answer. */
  #undecided = 0;
  /** A message was refused: it is gone only with its page. */
  #isStuck = false;

  /** `reload` loads the page anew. */
  constructor(reload: () => void) {
    this.#reload = reload;
  }

  get canClose(): boolean {
    return !this.#isOldBrowser && !this.#isUnreadable;
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession, onMessage: (message: SentMessage) => void): void {
    this.#sessions.add(session);
    session.on("Network.webSocketCreated", ({ requestId, url }) => void this.#addresses.set(requestId, url));
    session.on("Network.webSocketClosed", ({ requestId }) => void this.#addresses.delete(requestId));
    session.on("Network.webSocketFrameSent", ({ requestId, response: { opcode, payloadData: text } }) => {
      if (opcode !== 1 && opcode !== 2) return;
      this.#isUnreadable ||= opcode === 2;
      if (this.#isClosed) this.#undecided++;
      const body = opcode === 1 ? text : `(${text.length} signs that can't be read) ${text.slice(0, longestUnreadable)}`;
      onMessage({ method: "SEND", url: this.#addresses.get(requestId) ?? "", body });
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#beginPage();
    });
    if (this.#isClosed) void this.#limit(true);
  }

  async close(): Promise<void> {
    if (this.#isClosed || !this.canClose) return;
    this.#isClosed = true;
    await this.#limit(true);
  }

  open(): void {
    if (!this.#isClosed) return;
    this.#isClosed = false;
    // What nobody has allowed must not leave now.
    if (this.#undecided > 0) this.#refuse();
    if (!this.#isStuck) void this.#limit(false);
  }

  /** To be called for each message that was sent while it is closed. All that waits leaves together. */
  async answer(isAllowed: boolean): Promise<void> {
    if (!this.#isClosed) return;
    this.#undecided = Math.max(0, this.#undecided - 1);
    if (!isAllowed) this.#refuse();
    // One right after the other: what has waited leaves, and nothing else.
    if (this.#undecided === 0 && !this.#isStuck) await Promise.all([this.#limit(false), this.#limit(true)]);
  }

  #refuse(): void {
    if (this.#isStuck) return;
    this.#isStuck = true;
    this.#reload();
  }

  #beginPage(): void {
    if (this.#isStuck && !this.#isClosed) void this.#limit(false);
    this.#undecided = 0;
    this.#isStuck = false;
    this.#isUnreadable = false;
  }

  async #limit(isLimited: boolean): Promise<void> {
    const conditions = { urlPattern: everySocket, latency: 0, downloadThroughput: -1, uploadThroughput: standstill };
    const limits = { offline: false, matchedNetworkConditions: isLimited ? [conditions] : [] };
    await Promise.all([...this.#sessions].map(async (session) => {
      const problem = await session.send("Network.emulateNetworkConditionsByRule", limits).then(() => "", String);
      // A frame or a worker may be gone.
      if (problem.includes("wasn't found")) [this.#isOldBrowser, this.#isClosed] = [true, false];
      else if (problem) this.#sessions.delete(session);
    }));
  }
}
