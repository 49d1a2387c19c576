/*
 * Turns two byte streams into sessions that send commands and hear events. A command gets a number
 * and waits in a map until a reply with that number settles it; a message without a number is an
 * event and goes to the listeners of its session and name. All sessions share one counter, one map
 * of waiting commands and one pair of streams. Once either stream fails or ends, whatever waits is
 * rejected and later commands are refused.
 */
import type { Readable, Writable } from "node:stream";
import type { DevToolsSession } from "./page-session.ts";

interface Reply {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

interface PendingCommand {
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

type EventListener = (params: unknown) => void;

/** Speaks the DevTools protocol with one browser process: JSON messages that end in a zero byte. */
export class DevToolsPipe {
  readonly #writer: Writable;
  readonly #pending = new Map<number, PendingCommand>();
  readonly #listeners = new Map<string, Set<EventListener>>();
  #lastId = 0;
  #isClosed = false;
  /**
   * Pieces of a message whose zero byte hasn't come yet. They stay bytes until it is whole,
   * because a chunk may end inside a UTF-8 character.
   */
  #unfinished: Buffer[] = [];

  constructor(writer: Writable, reader: Readable) {
    this.#writer = writer;
    writer.on("error", () => this.#close());
    reader.on("data", (chunk: Buffer) => this.#read(chunk));
    reader.on("close", () => this.#close());
  }

  session(sessionId?: string): DevToolsSession {
    const send = (method: string, params: unknown = {}) => this.#send(sessionId, method, params);
    // The browser's own session has an empty prefix: ":Target.detachedFromTarget" against
    // "a8:Page.frameNavigated" for a session "a8".
    const on = (event: string, listener: EventListener) => this.#on(`${sessionId ?? ""}:${event}`, listener);
    return { sessionId, send, on } as unknown as DevToolsSession;
  }

  /** Ends what still waits for an answer of a page that is gone. */
  endSession(sessionId: string): void {
    this.#rejectPending((command) => command.sessionId === sessionId, "The page was closed.");
    for (const key of this.#listeners.keys()) if (key.startsWith(`${sessionId}:`)) this.#listeners.delete(key);
  }

  #send(sessionId: string | undefined, method: string, params: unknown): Promise<unknown> {
    if (this.#isClosed) return Promise.reject(new Error("The browser was closed."));
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { sessionId, resolve, reject });
      // Stringifying drops an undefined sessionId, which addresses the browser itself, and escapes
      // zero characters within texts, so the only raw zero byte is the one that ends the message.
      this.#writer.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  #on(key: string, listener: EventListener): () => void {
    const listeners = this.#listeners.get(key) ?? new Set();
    this.#listeners.set(key, listeners.add(listener));
    return () => void listeners.delete(listener);
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      // With zero bytes at 3 and 7 in a chunk of 10, this takes bytes 0 to 2, then 4 to 6; bytes 8
      // and 9 wait for the next chunk.
      this.#unfinished.push(chunk.subarray(start, end));
      this.#receive(JSON.parse(Buffer.concat(this.#unfinished).toString()) as Reply);
      this.#unfinished = [];
      start = end + 1;
    }
    if (start < chunk.length) this.#unfinished.push(chunk.subarray(start));
  }

  #receive(message: Reply): void {
    if (message.id === undefined) {
      this.#tell(`${message.sessionId ?? ""}:${message.method}`, message.params);
      return;
    }
    const command = this.#pending.get(message.id);
    this.#pending.delete(message.id);
    if (message.error) command?.reject(new Error(message.error.message));
    else command?.resolve(message.result);
  }

  #tell(key: string, params: unknown): void {
    // Goes through a copy, so that a listener may remove itself or add others without changing
    // this round. One that throws doesn't keep the news from the rest.
    for (const listener of [...(this.#listeners.get(key) ?? [])]) {
      try {
        listener(params);
      } catch (error) {
        console.error(`[DaraVor Host] a listener of ${key.slice(key.indexOf(":") + 1)} failed`, error);
      }
    }
  }

  #close(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    this.#rejectPending(() => true, "The browser was closed.");
  }

  #rejectPending(isMeant: (command: PendingCommand) => boolean, reason: string): void {
    for (const [id, command] of this.#pending) {
      if (!isMeant(command)) continue;
      this.#pending.delete(id);
      command.reject(new Error(reason));
    }
  }
}
