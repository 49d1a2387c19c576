import type { DevToolsSession } from "./page-session.ts";

/** Connections that stay open. What goes through them passes every gate. */
export class OpenSockets {
  /** With the session that each belongs to. */
  readonly #open = new Map<string, string | undefined>();
  readonly #others = new Set<string>();

  get areThere(): boolean {
    return this.#open.size > 0;
  }

  /** Some that are no WebSockets. */
  get areOfOtherKind(): boolean {
    return [...this.#open.keys()].some((id) => this.#others.has(id));
  }

  /** To be called for a page, each of its frames and each of its workers. */
  hear(session: DevToolsSession): void {
    const { sessionId } = session;
    session.on("Network.webSocketCreated", ({ requestId }) => this.#open.set(requestId, sessionId));
    session.on("Network.webSocketClosed", ({ requestId }) => this.#open.delete(requestId));
    session.on("Network.webTransportCreated", ({ transportId }) => {
      this.#open.set(transportId, sessionId);
      this.#others.add(transportId);
    });
    session.on("Network.webTransportClosed", ({ transportId }) => this.#open.delete(transportId));
    // Nothing tells of the end of those that go with their page, frame or worker.
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.parentId) this.#open.clear();
    });
    session.on("Target.detachedFromTarget", (gone) => {
      for (const [id, owner] of this.#open) if (owner === gone.sessionId) this.#open.delete(id);
    });
  }
}
