import type { ShellChannels, ShellEvents, ShellOperations } from "#common/operations/shell-operations.ts";

/** One open page of the studio: the main window or a pop-out. It outlives short losses of its socket. */
export interface PageWindow {
  readonly id: string;
  sendEvent<Name extends keyof ShellEvents>(name: Name, detail: ShellEvents[Name]): void;
  /** Answers false when nobody listens at the moment. */
  sendPicture(picture: Uint8Array): boolean;
  /** Called once, when the window is gone for good; gives back what takes the listener away. */
  onClosed(listener: () => void): () => void;
}

/** The operations that this host really has, as one window sees them. */
type OfferedOperations = Partial<ShellOperations & ShellChannels>;

/** A group of operations; those that don't depend on the window ignore it. */
export type OperationFamily = (window: PageWindow) => OfferedOperations;
