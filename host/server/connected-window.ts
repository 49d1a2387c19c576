/*
 * Keeps one page's window alive across changes of its socket. Requests come in as text and are
 * answered through the operation table; events go out at once, or wait in a list until there is a
 * socket. Losing the socket starts a timer, and if no new one comes in time, the window closes and
 * tells its listeners.
 */
import { WebSocket } from "ws";
import type { HostMessage } from "#common/operations/operation-types.ts";
import type { ShellEvents } from "#common/operations/shell-operations.ts";
import type { OperationFamily, PageWindow } from "../operations/operation-family.ts";
import { OperationTable } from "../operations/operation-table.ts";

/** How long a page may be without its socket before it counts as closed. */
const lostSocketPatienceMs = 15_000;

export class ConnectedWindow implements PageWindow {
  readonly id: string;
  readonly #operations: OperationTable;
  readonly #closedListeners = new Set<() => void>();
  #socket: WebSocket | null = null;
  #missedEvents: HostMessage[] = [];
  #patience: NodeJS.Timeout | undefined;

  constructor(id: string, families: readonly OperationFamily[]) {
    this.id = id;
    this.#operations = new OperationTable(families, this);
  }

  connect(socket: WebSocket): void {
    clearTimeout(this.#patience);
    // Its close event comes after #socket has changed, so #lose ignores it and starts no timer
    // against the new socket.
    this.#socket?.terminate();
    this.#socket = socket;
    socket.on("message", (data, isBinary) => {
      if (!isBinary) void this.#answer(socket, String(data));
    });
    // A broken message ends the socket, and the page connects anew.
    socket.on("error", () => {});
    socket.on("close", () => this.#lose(socket));
    send(socket, { hello: this.#operations.offer });
    for (const event of this.#missedEvents.splice(0)) send(socket, event);
  }

  sendEvent<Name extends keyof ShellEvents>(name: Name, detail: ShellEvents[Name]): void {
    const event = { event: name, detail };
    if (this.#socket) send(this.#socket, event);
    else this.#missedEvents.push(event);
  }

  sendPicture(picture: Uint8Array): boolean {
    // A picture is dropped rather than kept, unlike an event; false tells the caller so.
    if (this.#socket?.readyState !== WebSocket.OPEN) return false;
    this.#socket.send(picture);
    return true;
  }

  onClosed(listener: () => void): () => void {
    this.#closedListeners.add(listener);
    return () => void this.#closedListeners.delete(listener);
  }

  close(): void {
    clearTimeout(this.#patience);
    this.#socket?.terminate();
    this.#socket = null;
    const listeners = [...this.#closedListeners];
    // Cleared before they run, so a second close calls none of them again.
    this.#closedListeners.clear();
    for (const listener of listeners) listener();
  }

  async #answer(socket: WebSocket, text: string): Promise<void> {
    const reply = await this.#operations.answer(text);
    // The reply goes to the socket that asked, even if the page has connected anew meanwhile.
    if (reply !== null) socket.send(reply);
  }

  #lose(socket: WebSocket): void {
    if (this.#socket !== socket) return;
    this.#socket = null;
    this.#patience = setTimeout(() => this.close(), lostSocketPatienceMs);
  }
}

function send(socket: WebSocket, message: HostMessage): void {
  socket.send(JSON.stringify(message));
}
