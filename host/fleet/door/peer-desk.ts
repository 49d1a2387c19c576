import type { IncomingMessage, ServerResponse } from "node:http";
import { largestPrompt, type PeerPath } from "#common/fleet/door-protocol.ts";
import { createId } from "#common/ids.ts";
import type { PageWindow } from "../../operations/operation-family.ts";
import { readBody } from "../../bridge/programs/program-request.ts";

/** A sign of life: else nobody notices that the Wi-Fi has gone, and some tunnels end a silent connection. */
const breathMs = 5000;

interface OpenCall {
  window: PageWindow;
  response: ServerResponse;
}

export interface Peer {
  id: string;
  name: string;
}

/** Hands what the owner's other devices ask to the one window of the studio that answers them. */
export class PeerDesk {
  readonly #windows: PageWindow[] = [];
  readonly #calls = new Map<string, OpenCall>();

  /** The last window that comes answers; when it goes, the one before does again. */
  serve(window: PageWindow): void {
    if (this.#windows.includes(window)) return;
    this.#windows.push(window);
    window.onClosed(() => this.leave(window));
  }

  leave(window: PageWindow): void {
    const index = this.#windows.indexOf(window);
    if (index >= 0) this.#windows.splice(index, 1);
    for (const [requestId, call] of this.#calls) if (call.window === window) this.#fail(requestId, "The studio was closed on the computer. Once it is open again, ask here how far it got before you send this again.");
  }

  async handle(peer: Peer, path: PeerPath, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const body = request.method === "POST" ? await readBody(request, path === "execute-prompt" ? largestPrompt : undefined) : null;
    const window = this.#windows.at(-1);
    response.writeHead(window ? 200 : 503, { "content-type": "application/json", "cache-control": "no-store" });
    const requestId = createId("peer", 8);
    if (!window) return void response.end(failure("The studio isn't open on the computer. Open it there, then try again."));
    this.#calls.set(requestId, { window, response });
    const breath = setInterval(() => response.write("\n"), breathMs);
    response.once("close", () => {
      clearInterval(breath);
      if (this.#calls.delete(requestId)) window.sendEvent("onFleetPeerGone", { requestId });
    });
    response.flushHeaders();
    window.sendEvent("onFleetPeerRequest", { requestId, device: { id: peer.id, name: peer.name }, method: request.method ?? "GET", path, body });
  }

  /** False when the device has hung up, or another window answers it. */
  answer(window: PageWindow, { requestId, part, isLast }: { requestId: string; part?: unknown; isLast: boolean }): boolean {
    const call = this.#calls.get(requestId);
    if (call?.window !== window) return false;
    if (isLast) this.#calls.delete(requestId);
    const line = `${JSON.stringify(part ?? null)}\n`;
    if (isLast) call.response.end(line);
    else call.response.write(line);
    return true;
  }

  #fail(requestId: string, error: string): void {
    const call = this.#calls.get(requestId);
    this.#calls.delete(requestId);
    call?.response.end(failure(error));
  }
}

/** For one answer and as the last of several lines. */
function failure(error: string): string {
  return `${JSON.stringify({ type: "failed", ok: false, error })}\n`;
}
