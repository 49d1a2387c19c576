import { setTimeout as sleep } from "node:timers/promises";
import type { DevToolsSession } from "../browser/page-session.ts";

interface OpenRequest {
  frameId: string | undefined;
  startedAt: number;
  isByScript: boolean;
}

/** These stay open or come at any time, without the page having anything left to load. */
const backgroundTypes = new Set(["EventSource", "WebSocket", "Media", "Ping", "Prefetch", "CSPViolationReport"]);
const endlessContent = new Set(["text/event-stream", "multipart/x-mixed-replace"]);
/** A script's request that is open longer waits for news instead of loading something. */
const longPollAfterMs = 3000;

/** Knows whether a page still loads anything. */
export class NetworkActivity {
  readonly #open = new Map<string, OpenRequest>();
  #lastChangeAt = 0;

  constructor(session: DevToolsSession) {
    session.on("Network.requestWillBeSent", ({ requestId, frameId, type = "Other" }) => {
      if (backgroundTypes.has(type)) return;
      this.#lastChangeAt = performance.now();
      this.#open.set(requestId, { frameId, startedAt: performance.now(), isByScript: type === "XHR" || type === "Fetch" });
    });
    session.on("Network.responseReceived", ({ requestId, response }) => {
      if (endlessContent.has(response.mimeType)) this.#open.delete(requestId);
    });
    session.on("Network.loadingFinished", ({ requestId }) => this.#finish(requestId));
    session.on("Network.loadingFailed", ({ requestId }) => this.#finish(requestId));
    session.on("Page.frameNavigated", ({ frame }) => this.#forget(frame.parentId && frame.id, frame.loaderId));
    session.on("Page.frameDetached", ({ frameId }) => this.#forget(frameId));
  }

  async waitIdle(timeoutMs: number, quietWindowMs: number): Promise<{ idle: boolean }> {
    const calledAt = performance.now();
    for (;;) {
      const now = performance.now();
      const quietMs = now - Math.max(calledAt, this.#lastChangeAt);
      if (quietMs >= quietWindowMs && !this.#isLoading(now)) return { idle: true };
      if (now - calledAt >= timeoutMs) return { idle: false };
      await sleep(20);
    }
  }

  #isLoading(now: number): boolean {
    return [...this.#open.values()].some(({ isByScript, startedAt }) => !isByScript || now - startedAt < longPollAfterMs);
  }

  #finish(requestId: string): void {
    if (this.#open.delete(requestId)) this.#lastChangeAt = performance.now();
  }

  /** The end of requests is not always told when their document goes. Without a frame, all of the page's are meant. */
  #forget(frameId: string | undefined, exceptRequestId?: string): void {
    for (const [requestId, request] of this.#open) {
      if (requestId !== exceptRequestId && (!frameId || request.frameId === frameId)) this.#open.delete(requestId);
    }
  }
}
