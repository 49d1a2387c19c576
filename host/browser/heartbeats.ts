import type { DevToolsSession } from "./page-session.ts";

/**
 * What a server says first where both sides then tell each other by "2" and "3" that they are there, also if they have met without a socket. All that
 * an application sends begins with a "4".
 */
const greeting = /^(?:0\{.*"pingInterval":\d|3probe$)/;

/** The signs of life of sockets whose protocol has some of its own: they tell nothing, whoever sends them. */
export class Heartbeats {
  readonly #sockets = new Set<string>();

  /** To be called for the page, its frames and its workers. */
  hear(session: DevToolsSession): void {
    const greeted = new Set<string>();
    session.on("Network.webSocketFrameReceived", ({ requestId, response: { payloadData: text } }) => {
      if (!greeted.has(requestId) && greeting.test(text)) this.#sockets.add(requestId);
      greeted.add(requestId);
    });
    session.on("Network.webSocketClosed", ({ requestId }) => {
      greeted.delete(requestId);
      this.#sockets.delete(requestId);
    });
  }

  include(socket: string, text: string): boolean {
    return this.#sockets.has(socket) && (text === "2" || text === "3");
  }
}
