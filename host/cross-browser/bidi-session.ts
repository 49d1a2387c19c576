/*
 * Carries commands and events over one WebSocket to a browser. Each command gets a number and
 * waits in a map until the answer with that number settles its promise, while events go to the
 * listeners whose name and schema fit. Callers open the session, add their listeners and only then
 * subscribe, as an event without a listener is dropped.
 */
import { WebSocket } from "ws";
import { z } from "zod";

const messageSchema = z.object({
  type: z.string(), id: z.number().nullish(), method: z.string().optional(), params: z.unknown().optional(), result: z.unknown().optional(), message: z.string().optional(),
});

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** A connection to a browser that speaks WebDriver BiDi. */
export class BidiSession {
  readonly #socket: WebSocket;
  readonly #waiting = new Map<number, Waiting>();
  readonly #listeners: ((method: string, params: unknown) => void)[] = [];
  #lastId = 0;

  static async open(address: string): Promise<BidiSession> {
    const socket = new WebSocket(`${address}/session`);
    await new Promise((resolve, reject) => socket.once("open", resolve).once("error", reject));
    return new BidiSession(socket);
  }

  private constructor(socket: WebSocket) {
    this.#socket = socket;
    socket.on("message", (text) => {
      const message = messageSchema.safeParse(JSON.parse(String(text))).data;
      if (message) this.#take(message);
    });
    socket.on("close", () => {
      // No answer can come any more, so whoever still waits must hear of it here or would wait
      // forever.
      for (const { reject } of this.#waiting.values()) reject(new Error("The browser has ended."));
    });
    // It closes then.
    socket.on("error", () => {});
  }

  on<Params>(event: string, schema: z.ZodType<Params>, listener: (params: Params) => void): void {
    this.#listeners.push((method, params) => {
      // Params that don't fit the schema are passed over without an error.
      const told = method === event ? schema.safeParse(params).data : undefined;
      if (told !== undefined) listener(told);
    });
  }

  /** Rejects when the browser refuses, and when it ends before it has answered. */
  send(method: string, params: object = {}): Promise<unknown> {
    const id = ++this.#lastId;
    this.#socket.send(JSON.stringify({ id, method, params }));
    return new Promise((resolve, reject) => this.#waiting.set(id, { resolve, reject }));
  }

  #take({ id, type, method = "", params, result, message }: z.infer<typeof messageSchema>): void {
    if (type === "event") return this.#listeners.forEach((tell) => tell(method, params));
    // Numbers start at 1, so a message without an id looks for 0 and finds nobody.
    const waiting = this.#waiting.get(id ?? 0);
    this.#waiting.delete(id ?? 0);
    if (type === "success") waiting?.resolve(result);
    else waiting?.reject(new Error(message ?? "The browser refuses."));
  }
}
