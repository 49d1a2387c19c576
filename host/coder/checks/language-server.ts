/*
 * Starts a program and exchanges JSON messages with it over its input and output. `ask` stores a
 * function under a new id, and `#read` cuts the incoming bytes into messages that `#take` hands to
 * that function or answers itself. `start` has to finish before files are discussed. A timeout, a
 * failed start or the program's end rejects the open questions through the same stored functions.
 */
import { spawn, type ChildProcess } from "node:child_process";
import { pathToFileURL } from "node:url";

/**
 * The fields tell the kinds apart: a question has `id` and `method`, a notice has no `id`, and an
 * answer has no `method`.
 */
interface Message {
  id?: number | string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** On a slow computer, a large project takes a while to be read for the first time. */
const longestAnswerMs = 90_000;

/** Speaks the language servers' protocol with a program of its own, over its output. */
export class LanguageServer {
  readonly #process: ChildProcess;
  readonly #settings: Readonly<Record<string, unknown>>;
  readonly #asked = new Map<number, (message: Message) => void>();
  /**
   * Kept as bytes, because a chunk may end in the middle of a character and the announced length
   * counts bytes.
   */
  #rest = Buffer.alloc(0);
  #lastId = 0;

  /** The settings stand under the names by which the server asks for them. */
  constructor(program: string, args: readonly string[], { folder, settings, onEnded }: { folder: string; settings: Readonly<Record<string, unknown>>; onEnded: () => void }) {
    this.#settings = settings;
    this.#process = spawn(program, args, { cwd: folder, stdio: ["pipe", "pipe", "ignore"], windowsHide: true });
    this.#process.stdout?.on("data", (bytes: Buffer) => this.#read(bytes));
    // Writing to a program that has ended raises an error here, which would be thrown without a
    // listener.
    this.#process.stdin?.on("error", () => {});
    this.#process.once("close", () => this.#failAll("it ended")).once("close", onEnded).once("error", ({ message }) => this.#failAll(message));
  }

  async start(folder: string): Promise<void> {
    const rootUri = pathToFileURL(folder).href;
    await this.ask("initialize", {
      processId: process.pid, rootUri, workspaceFolders: [{ uri: rootUri, name: "project" }],
      capabilities: { textDocument: { diagnostic: { dynamicRegistration: true } }, workspace: { configuration: true } },
    });
    this.tell("initialized", {});
  }

  ask(method: string, params: unknown): Promise<unknown> {
    const id = (this.#lastId += 1);
    return new Promise((resolve, reject) => {
      const limit = setTimeout(() => this.#asked.get(id)?.({ error: { message: "no answer in time" } }), longestAnswerMs);
      // The entry removes itself, so an answer that arrives after the time limit finds nothing and
      // is dropped.
      this.#asked.set(id, ({ result, error }) => {
        clearTimeout(limit);
        this.#asked.delete(id);
        if (error) reject(new Error(`The language server failed: ${error.message}`));
        else resolve(result);
      });
      this.#send({ id, method, params });
    });
  }

  tell(method: string, params: unknown): void {
    this.#send({ method, params });
  }

  end(): void {
    this.#process.kill();
  }

  #send(message: Message): void {
    const body = JSON.stringify({ jsonrpc: "2.0", ...message });
    // The length is in bytes: "é" is one character but counts as two.
    this.#process.stdin?.write(`Content-Length: ${Buffer.byteLength(body)}\r\n\r\n${body}`);
  }

  #read(bytes: Buffer): void {
    this.#rest = Buffer.concat([this.#rest, bytes]);
    for (;;) {
      const headEnd = this.#rest.indexOf("\r\n\r\n");
      const length = headEnd < 0 ? NaN : Number(/Content-Length: (\d+)/i.exec(this.#rest.toString("latin1", 0, headEnd))?.[1]);
      // With "Content-Length: 17", the head ends at 18, so the message runs from 22 to 39. Until
      // 39 bytes are there, the loop leaves them for the next chunk.
      const end = headEnd + 4 + length;
      if (Number.isNaN(length) || this.#rest.length < end) return;
      const message = JSON.parse(this.#rest.toString("utf8", headEnd + 4, end)) as Message;
      this.#rest = this.#rest.subarray(end);
      this.#take(message);
    }
  }

  #take(message: Message): void {
    const { id, method, params } = message;
    if (!method) return this.#asked.get(Number(id))?.(message);
    if (id === undefined) return;
    const { items = [] } = (params ?? {}) as { items?: { section?: string }[] };
    // The server's own questions get an answer too, so that it doesn't wait. Settings go back in
    // the order asked, with null for unknown ones.
    this.#send({ id, result: method === "workspace/configuration" ? items.map(({ section = "" }) => this.#settings[section] ?? null) : null });
  }

  #failAll(message: string): void {
    // Goes through a copy, since each answer deletes its entry from the map.
    for (const answer of [...this.#asked.values()]) answer({ error: { message } });
  }
}
