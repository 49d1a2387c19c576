/*
 * Carries calls, events and pictures between the page and its host over one WebSocket, which is
 * opened anew whenever it closes. Each call gets a number and stays in a map until the reply with
 * that number settles it. Calls go out only after the host's hello. When the socket closes, those
 * already sent are rejected, while unsent ones wait for the next hello or until their patience
 * ends.
 */
import type { HostMessage, HostOffer } from "#common/operations/operation-types.ts";
import { observable, type Observable } from "../state/observable.ts";

const reconnectDelaysMs = [100, 250, 500, 1000, 2000];
/** How long a call made while the host restarts waits for it. */
const restartPatienceMs = 10_000;

export type ShellStatus = "connecting" | "connected" | "lost";

/** The host may have done what it was asked for, or not. */
export class LostAnswerError extends Error {}

interface PendingCall {
  /**
   * Written out when the call is made, so later changes to the arguments don't reach the host.
   */
  text: string;
  isSent: boolean;
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** The page's one socket to the host. It comes back by itself when the host does. */
export class ShellConnection {
  readonly #status = observable<ShellStatus>("connecting");
  readonly status: Observable<ShellStatus> = this.#status;
  readonly #address: string;
  /** Another window may have got a new one meanwhile. */
  readonly #findPass: () => string;
  readonly #calls = new Map<number, PendingCall>();
  readonly #eventListeners = new Map<string, Set<(detail: unknown) => void>>();
  readonly #pictureListeners = new Set<(picture: ArrayBuffer) => void>();
  #socket: WebSocket | null = null;
  #greet: (offer: HostOffer) => void = () => {};
  #lastCall = 0;
  #failedAttempts = 0;

  /** What the host offers; settles with the first connection. */
  readonly offer: Promise<HostOffer>;

  constructor(address: string, findPass: () => string) {
    this.#address = address;
    this.#findPass = findPass;
    // The executor runs at once, so #greet is in place before #connect can bring a hello.
    this.offer = new Promise((resolve) => (this.#greet = resolve));
    this.#connect();
  }

  /**
   * The numbers go on over reconnects, so a reply can't settle a call it doesn't belong to.
   */
  call(name: string, args: unknown[]): Promise<unknown> {
    const call = ++this.#lastCall;
    return new Promise((resolve, reject) => {
      const pending: PendingCall = { text: JSON.stringify({ call, name, args }), isSent: false, resolve, reject };
      this.#calls.set(call, pending);
      if (this.#status.getState() === "connected") this.#send(pending);
      else setTimeout(() => this.#giveUpUnsent(call), restartPatienceMs);
    });
  }

  /**
   * A listener added twice under one name is held once, and the first stop removes it.
   */
  onEvent(name: string, listener: (detail: unknown) => void): () => void {
    const listeners = this.#eventListeners.get(name) ?? new Set();
    this.#eventListeners.set(name, listeners.add(listener));
    return () => void listeners.delete(listener);
  }

  onPicture(listener: (picture: ArrayBuffer) => void): () => void {
    this.#pictureListeners.add(listener);
    return () => void this.#pictureListeners.delete(listener);
  }

  #connect(): void {
    const socket = new WebSocket(this.#address, this.#findPass());
    // #receive tells pictures from messages by their not being strings, and listeners are promised
    // an ArrayBuffer, not a Blob.
    socket.binaryType = "arraybuffer";
    socket.onmessage = (message) => this.#receive(message.data as string | ArrayBuffer);
    // A failed attempt ends in a close as well, so this one handler keeps the attempts going.
    socket.onclose = () => this.#reconnect();
    this.#socket = socket;
  }

  #reconnect(): void {
    this.#status.update("lost");
    for (const [call, pending] of this.#calls) {
      // An unsent call can't have reached the host, so sending it later does nothing twice.
      if (!pending.isSent) continue;
      this.#calls.delete(call);
      pending.reject(new LostAnswerError("The studio on this computer stopped before it answered."));
    }
    // The waits are 100, 250, 500, 1000 and 2000 ms, then 2000 each time. Only a hello sets the
    // count back, not a socket that merely opens.
    const delay = reconnectDelaysMs[this.#failedAttempts++] ?? 2000;
    setTimeout(() => this.#connect(), delay);
  }

  #receive(data: string | ArrayBuffer): void {
    if (typeof data !== "string") {
      for (const listener of this.#pictureListeners) listener(data);
      return;
    }
    const message = JSON.parse(data) as HostMessage;
    if ("hello" in message) this.#greeted(message.hello);
    else if ("event" in message) this.#tell(message.event, message.detail);
    else this.#settle(message);
  }

  #greeted(offer: HostOffer): void {
    this.#failedAttempts = 0;
    this.#greet(offer);
    this.#status.update("connected");
    // The map keeps the order in which the calls were made, and #send marks each, so none goes out
    // twice.
    for (const pending of this.#calls.values()) if (!pending.isSent) this.#send(pending);
  }

  #tell(event: string, detail: unknown): void {
    // Goes over a copy, so a listener added during the round doesn't hear this event yet.
    for (const listener of [...(this.#eventListeners.get(event) ?? [])]) {
      try {
        listener(detail);
      } catch (error) {
        console.error(`[DaraVor Shell] a listener of ${event} failed`, error);
      }
    }
  }

  #settle(message: Extract<HostMessage, { reply: number }>): void {
    const pending = this.#calls.get(message.reply);
    if (!pending) return;
    this.#calls.delete(message.reply);
    if ("error" in message) pending.reject(new Error(message.error));
    else pending.resolve(message.value);
  }

  #send(pending: PendingCall): void {
    pending.isSent = true;
    this.#socket?.send(pending.text);
  }

  /**
   * The timer is never cleared, so it also fires for calls that were sent or settled meanwhile;
   * those are left alone.
   */
  #giveUpUnsent(call: number): void {
    const pending = this.#calls.get(call);
    if (!pending || pending.isSent) return;
    this.#calls.delete(call);
    pending.reject(new Error("The studio has stopped on this computer. Start it again."));
  }
}
