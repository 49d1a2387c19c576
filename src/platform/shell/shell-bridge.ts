import { protectStudioPort } from "#common/guards/studio-port.ts";
import { lockedPath } from "#common/operations/host-socket.ts";
import type { HostOffer } from "#common/operations/operation-types.ts";
import type { ShellChannels, ShellEvents, ShellOperations } from "#common/operations/shell-operations.ts";
import { hostPass, takeHostPass } from "./host-pass.ts";
import { findHostSocketPath } from "./host-socket.ts";
import { ShellConnection } from "./shell-connection.ts";

type Subscriptions = {
  [Name in keyof ShellEvents]: (listener: (detail: ShellEvents[Name]) => void) => () => void;
};

/**
 * What the desktop shell can do. A member is missing when the shell doesn't offer it, so test for
 * presence: `getShellBridge()?.vaultList?.()`. Calls reject when the shell fails.
 */
export interface ShellBridge extends Partial<ShellOperations>, Partial<Subscriptions> {
  readonly isDesktopShell: true;
  invoke<Channel extends keyof ShellChannels>(
    channel: Channel,
    ...args: Parameters<ShellChannels[Channel]>
  ): ReturnType<ShellChannels[Channel]>;
}

let bridge: ShellBridge | null = null;
let connection: ShellConnection | null = null;

/** The shell's operations, or null where the page runs without a shell. */
export function getShellBridge(): ShellBridge | null {
  return bridge;
}

/** The socket itself, for the docked views' pictures and the status line. */
export function getShellConnection(): ShellConnection | null {
  return connection;
}

/** Finishes once the shell has said what it offers, or at once where there is none. */
export async function connectShell(): Promise<void> {
  const path = findHostSocketPath();
  if (!path || connection) return;
  await takeHostPass();
  if (!hostPass()) {
    location.replace(lockedPath);
    return new Promise(() => {});
  }
  const address = new URL(path, location.href);
  protectStudioPort(address.port || "80");
  address.protocol = address.protocol === "https:" ? "wss:" : "ws:";
  // Names this window to the host, which keeps its docked views over a short loss of the connection.
  address.searchParams.set("window", crypto.randomUUID());
  connection = new ShellConnection(address.href, hostPass);
  bridge = bridgeOver(connection, await connection.offer);
}

/** Puts a bridge of the test's own in place of the shell; null takes it away. @internal */
export function setShellBridge(replacement: ShellBridge | null): void {
  bridge = replacement;
}

export function bridgeOver(shell: Pick<ShellConnection, "call" | "onEvent">, offer: HostOffer): ShellBridge {
  const members: Record<string, unknown> = {
    isDesktopShell: true,
    invoke: (channel: string, ...args: unknown[]) => shell.call(channel, args),
  };
  for (const name of offer.operations) members[name] = (...args: unknown[]) => shell.call(name, args);
  for (const name of offer.events) {
    members[name] = (listener: (detail: unknown) => void) => shell.onEvent(name, listener);
  }
  return members as unknown as ShellBridge;
}
