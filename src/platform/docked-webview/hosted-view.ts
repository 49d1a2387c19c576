import {
  pictureHeaderBytes,
  type DockedViewEvent,
  type DockedViewOperations,
  type DockedViewState,
} from "#common/operations/docked-view-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge, getShellConnection } from "../shell/shell-bridge.ts";
import type { ShellStatus } from "../shell/shell-connection.ts";

export interface PageSize {
  width: number;
  height: number;
}

export interface PagePicture extends PageSize {
  number: number;
  /** When the page looked so. */
  time: number;
  /** With all that the owner's screen can show. */
  isStill: boolean;
  jpeg: Uint8Array<ArrayBuffer>;
}

interface ViewOrigin extends PageSize {
  url: string;
  partition: string;
  allowPopups: boolean;
  /** It was open before: nobody has just asked for the address. */
  opensAnew: boolean;
  /** A view that exists already, instead of a new one. */
  adopt: number | null;
}

interface ViewOwner {
  /** `isNew` is false for a page that was found again after a short loss of the connection. */
  onAttached(webContentsId: number, isNew: boolean): void;
  onEvent(event: DockedViewEvent): void;
  /** The page is gone and won't come back by itself. */
  onClosed(): void;
  onPicture(picture: PagePicture): void;
  /** One sentence for the owner while there is nothing to see; null takes it away. */
  onNotice(notice: string | null): void;
}

/** One page in the host: opened or adopted, found again after a lost connection, closed at the end. */
export class HostedView {
  readonly #origin: ViewOrigin;
  readonly #owner: ViewOwner;
  readonly #subscriptions: (() => void)[] = [];
  #webContentsId: number | null = null;
  #state: DockedViewState;
  #earlyEvents: DockedViewEvent[] = [];
  #isAttaching = false;
  #openedAt = 0;
  /** Why there is no page any more, or null. */
  #end: string | null = null;
  #isAttached = false;
  #settleAttached: () => void = () => {};
  #attached = this.#nextAttached();

  constructor(origin: ViewOrigin, owner: ViewOwner) {
    this.#origin = origin;
    this.#owner = owner;
    this.#state = { url: origin.url, title: "", isLoading: true, canGoBack: false, canGoForward: false };
    const connection = getShellConnection();
    const subscriptions = [
      getShellBridge()?.onDockedViewEvent?.((event) => this.#receive(event)),
      connection?.onPicture((message) => this.#receivePicture(message)),
      connection?.status.subscribe((status) => this.#follow(status)),
    ];
    this.#subscriptions.push(...subscriptions.filter((stop) => stop !== undefined));
    void this.#attach();
  }

  get isClosed(): boolean {
    return this.#end !== null;
  }

  /** Null while it stands. */
  get endReason(): string | null {
    return this.#end;
  }

  /** Null until the page is there, also while it comes back after a lost connection: a host that was restarted gives it another. */
  get webContentsId(): number | null {
    return this.#isAttached ? this.#webContentsId : null;
  }

  get state(): DockedViewState {
    return this.#state;
  }

  /** Calls an operation on this view, as soon as there is one. */
  async call<Answer>(operation: (host: DockedViewOperations, webContentsId: number) => Promise<Answer>): Promise<Answer> {
    await this.#attached;
    const host = getViewOperations();
    if (!host || this.#webContentsId === null) throw new Error(this.#end ?? noHost);
    return operation(host, this.#webContentsId);
  }

  /** For what may get lost, such as a movement of the mouse. */
  tell(operation: (host: DockedViewOperations, webContentsId: number) => Promise<unknown>): void {
    const host = getViewOperations();
    if (host && this.#webContentsId !== null) operation(host, this.#webContentsId).catch(() => {});
  }

  close(): void {
    this.tell((host, webContentsId) => host.nativeReleaseDetachedWebview(webContentsId));
    this.#finish(closed);
  }

  async #attach(): Promise<void> {
    if (this.#isAttaching) return;
    this.#isAttaching = true;
    try {
      const host = getViewOperations();
      if (!host) throw new Error(noHost);
      const known = this.#webContentsId ?? this.#origin.adopt;
      if (known === null) await this.#open(host);
      else await this.#adopt(host, known);
    } catch (error) {
      const reason = reasonOf(error);
      this.#owner.onNotice(reason);
      // A lost connection comes back, and with it the next attempt.
      if (getShellConnection()?.status.getState() !== "lost") this.#fail(reason);
    } finally {
      this.#isAttaching = false;
    }
  }

  async #open(host: DockedViewOperations): Promise<void> {
    const { partition, allowPopups, opensAnew, width, height } = this.#origin;
    const opened = await host.dockedViewOpen({ url: this.#state.url, partition, allowPopups, opensAnew, width, height });
    if (!opened.ok) throw new Error(opened.error);
    this.#openedAt = performance.now();
    this.#attachedTo(opened.webContentsId, true);
  }

  async #adopt(host: DockedViewOperations, webContentsId: number): Promise<void> {
    const adopted = await host.dockedViewAdopt({ webContentsId });
    if (adopted.ok) {
      this.#attachedTo(webContentsId, this.#webContentsId === null);
      this.#receive({ type: "state", webContentsId, state: adopted.state });
      return;
    }
    this.#owner.onEvent({ type: "destroyed", webContentsId });
    if (this.#webContentsId === null) return this.#closedItself();
    // Gone with the host that had it: the same address again is the best that can be had.
    await this.#open(host);
  }

  #attachedTo(webContentsId: number, isNew: boolean): void {
    this.#webContentsId = webContentsId;
    if (this.isClosed) return this.close();
    this.#isAttached = true;
    this.#owner.onNotice(null);
    this.#owner.onAttached(webContentsId, isNew);
    for (const event of this.#earlyEvents.splice(0)) this.#receive(event);
    this.#settleAttached();
  }

  #receive(event: DockedViewEvent): void {
    // The host may tell of a new view before it has answered which one it is.
    if (this.#webContentsId === null) this.#earlyEvents.push(event);
    if (event.webContentsId !== this.#webContentsId) return;
    if (event.type === "state") this.#state = event.state;
    this.#owner.onEvent(event);
    if (event.type !== "destroyed") return;
    if (event.hasCrashed) this.#recover();
    else this.#closedItself();
  }

  /** Opens the same address again, unless that has just ended in a crash. */
  #recover(): void {
    if (performance.now() - this.#openedAt > steadyAfterMs) {
      this.#expectReturn();
      return void this.#attach();
    }
    this.#finish(crashed);
    this.#owner.onNotice(crashed);
  }

  #receivePicture(message: ArrayBuffer): void {
    const header = new DataView(message, 0, pictureHeaderBytes);
    if (header.getUint32(0) !== this.#webContentsId) return;
    const [number, width, height] = [header.getUint32(4), header.getFloat32(8), header.getFloat32(12)];
    const [time, isStill] = [header.getFloat64(16), header.getUint32(24) === 1];
    this.#owner.onPicture({ number, width, height, time, isStill, jpeg: new Uint8Array(message, pictureHeaderBytes) });
  }

  #closedItself(): void {
    this.#finish(closed);
    this.#owner.onNotice(closed);
    this.#owner.onClosed();
  }

  /** The host knows of no such page, and tells nobody that it has ended. */
  #fail(error: string): void {
    this.#finish(error);
    this.#state = { ...this.#state, isLoading: false };
    this.#owner.onEvent({ type: "state", webContentsId: 0, state: this.#state });
    this.#owner.onEvent({ type: "did-fail-load", webContentsId: 0, url: this.#state.url, error });
  }

  #finish(reason: string): void {
    this.#end = reason;
    for (const stop of this.#subscriptions) stop();
    this.#webContentsId = null;
    this.#settleAttached();
  }

  #follow(status: ShellStatus): void {
    if (status === "connected") void this.#attach();
    if (status !== "lost") return;
    this.#owner.onNotice("The studio has stopped on this computer. The page comes back with it.");
    this.#expectReturn();
  }

  /** What is asked of the page meanwhile waits for it. */
  #expectReturn(): void {
    if (this.#isAttached) this.#attached = this.#nextAttached();
    this.#isAttached = false;
  }

  #nextAttached(): Promise<void> {
    return new Promise((resolve) => (this.#settleAttached = resolve));
  }
}

const steadyAfterMs = 60_000;
const closed = "This page was closed.";
const crashed = "This page has crashed. Reload it to open it again.";
const noHost = "Pages need the studio's host, and this installation runs without one.";

/** The host offers all of them or none. */
function getViewOperations(): DockedViewOperations | null {
  const bridge = getShellBridge();
  return bridge?.dockedViewOpen ? (bridge as DockedViewOperations) : null;
}
