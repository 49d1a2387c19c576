/*
 * Turns accepted upgrade requests into web sockets and gives them to windows that are kept by id.
 * A socket whose id is known joins the window that is there, so a page that connects again gets
 * back to its own.
 */
import { randomUUID } from "node:crypto";
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { WebSocketServer } from "ws";
import type { OperationFamily } from "../operations/operation-family.ts";
import { ConnectedWindow } from "./connected-window.ts";

/** A whole chat archive travels in one message. */
const longestMessageBytes = 256 * 1024 * 1024;

/** The open pages of the studio, each named by the `window` parameter of its socket's address. */
export class PageWindows {
  readonly #families: readonly OperationFamily[];
  readonly #windows = new Map<string, ConnectedWindow>();
  readonly #sockets = new WebSocketServer({
    noServer: true, clientTracking: false, perMessageDeflate: false, maxPayload: longestMessageBytes,
  });

  constructor(families: readonly OperationFamily[]) {
    this.#families = families;
  }

  connect(id: string | null, request: IncomingMessage, socket: Duplex, head: Buffer): void {
    this.#sockets.handleUpgrade(request, socket, head, (webSocket) => {
      // Null gets a random id, so two pages without a name don't share a window.
      this.#find(id ?? randomUUID()).connect(webSocket);
    });
  }

  close(): void {
    for (const window of this.#windows.values()) window.close();
  }

  #find(id: string): ConnectedWindow {
    const known = this.#windows.get(id);
    if (known) return known;
    const window = new ConnectedWindow(id, this.#families);
    this.#windows.set(id, window);
    // Until the window reports its end here, a later socket with the same id still finds it.
    window.onClosed(() => this.#windows.delete(id));
    return window;
  }
}
