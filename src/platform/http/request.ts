import { anySignal } from "#common/any-signal.ts";
import { sendableHeaders } from "#common/net/outside-call.ts";
import { findHostSocketPath } from "../shell/host-socket.ts";
import { fetchThroughHost, HostRefusal } from "./host-fetch.ts";

export interface RequestOptions {
  method?: string;
  headers?: Record<string, string>;
  body?: BodyInit;
  signal?: AbortSignal;
  /** The longest wait until the answer begins. Without a limit it waits on. */
  firstByteMs?: number;
  /** The longest silence while the answer comes in. */
  silenceMs?: number;
  /** "host" for services that refuse calls from pages. Without a host the page calls directly. */
  via?: "page" | "host";
  /** The owner gave this address in the settings: only then the host calls this machine or the local network. */
  isOwnersAddress?: boolean;
}

export type RequestResult =
  | { ok: true; response: Response }
  /** The service answered with an error status. */
  | { ok: false; reason: "status"; error: string; response: Response }
  | { ok: false; reason: BrokenAnswer["reason"]; error: string };

/** What reading an answer throws when it breaks off. */
export class BrokenAnswer extends Error {
  /** "refused": the host would not make the call. "network": nobody was reached, or the connection was lost. */
  readonly reason: "timeout" | "aborted" | "network" | "refused";

  constructor(reason: BrokenAnswer["reason"], message: string) {
    super(message);
    this.reason = reason;
  }
}

/** Never rejects. Reading the response's body can: with a `BrokenAnswer`. */
export async function request(address: string, options: RequestOptions = {}): Promise<RequestResult> {
  const { signal, firstByteMs, silenceMs, via, isOwnersAddress = false, ...rest } = options;
  const init = { ...rest, headers: sendableHeaders(rest.headers) };
  const call = new WatchedCall(address, signal);
  try {
    const fetching = via === "host" && findHostSocketPath() !== undefined
      ? fetchThroughHost(address, { ...init, signal: call.signal }, isOwnersAddress)
      : fetch(address, { ...init, signal: call.signal });
    const answer = await call.within(firstByteMs, fetching);
    const response = new Response(answer.body && call.watch(answer.body, silenceMs), answer);
    if (response.ok) return { ok: true, response };
    return { ok: false, reason: "status", error: `${call.host} answered with status ${response.status}.`, response };
  } catch (error) {
    const { reason, message } = call.explain(error);
    return { ok: false, reason, error: message };
  }
}

/** One call with its time limits. Its texts name the host alone: the rest of an address can hold a key. */
class WatchedCall {
  readonly host: string;
  readonly signal: AbortSignal;
  readonly #timeout = new AbortController();

  constructor(address: string, signal: AbortSignal | undefined) {
    this.host = URL.canParse(address) ? new URL(address).host : "The service";
    this.signal = anySignal(this.#timeout.signal, signal);
  }

  async within<Result>(limitMs: number | undefined, step: Promise<Result>): Promise<Result> {
    if (limitMs === undefined) return step;
    const timer = setTimeout(() => {
      this.#timeout.abort(new DOMException(`${this.host} sent nothing for ${limitMs / 1000} s.`, "TimeoutError"));
    }, limitMs);
    return step.finally(() => clearTimeout(timer));
  }

  watch(body: ReadableStream<Uint8Array>, silenceMs: number | undefined): ReadableStream<Uint8Array> {
    const reader = body.getReader();
    return new ReadableStream<Uint8Array>({
      pull: async (controller) => {
        try {
          const { done, value } = await this.within(silenceMs, reader.read());
          if (done) controller.close();
          else controller.enqueue(value);
        } catch (error) {
          controller.error(this.explain(error));
        }
      },
      cancel: (reason) => reader.cancel(reason),
    }, { highWaterMark: 0 });
  }

  explain(error: unknown): BrokenAnswer {
    const { aborted, reason } = this.signal;
    if (aborted) {
      const isTimeout = reason instanceof DOMException && reason.name === "TimeoutError";
      return isTimeout ? new BrokenAnswer("timeout", reason.message) : new BrokenAnswer("aborted", "The call was cancelled.");
    }
    if (error instanceof HostRefusal) return new BrokenAnswer(error.isOutOfReach ? "network" : "refused", error.message);
    return new BrokenAnswer("network", `The connection to ${this.host} failed. Check the address and the connection.`);
  }
}
