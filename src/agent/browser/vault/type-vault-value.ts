/*
 * Hands an entry's id and a place on the page to the host, which does the typing, so the secret
 * itself does not pass through here. While the host is at work, an abort or the owner taking
 * control sends it a cancel, and both watchers come off once it has answered. Null means that the
 * bridge cannot do this at all, which a caller can tell from a typing that failed.
 */
import type { BlindFill, VaultEntry } from "#common/operations/vault-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { webContentsIdOf } from "../page/script-methods.ts";

export type FieldOfPage = Pick<BlindFill, "fieldKind" | "x" | "y" | "submitViaEnter" | "approvedUrl">;
export type BlindTyping = { ok: true } | { ok: false; error: string };

export async function typeVaultValue(
  agent: DockedBrowserAgent,
  entry: VaultEntry,
  field: FieldOfPage,
  signal: AbortSignal,
): Promise<BlindTyping | null> {
  const bridge = getShellBridge();
  if (!bridge?.vaultBlindFillField) return null;
  const isInChrome = agent.viewMode === "chrome";
  const webContentsId = isInChrome ? null : webContentsIdOf(agent.getActiveWebview());
  if (!webContentsId && !isInChrome) return { ok: false, error: "The page is not open any more." };
  if (signal.aborted || agent.controlMode === "user") return { ok: false, error: "The typing was stopped." };

  // Stopping only asks the host: a missing cancel method or a failed cancel changes nothing, and
  // the reply below is still awaited.
  const cancel = () => {
    const cancelling = webContentsId ? bridge.nativeCancelInput777?.({ webContentsId }) : bridge.chromeCancelInput?.();
    cancelling?.catch(() => {});
  };
  signal.addEventListener("abort", cancel);
  const stopWatching = agent.subscribe(({ controlMode }) => {
    if (controlMode === "user") cancel();
  });
  const page = webContentsId ? { webContentsId } : { targetChrome: true as const };
  const reply = await bridge
    .vaultBlindFillField({ ...field, ...page, vaultRecordId: entry.id, query: entry.url })
    .catch((error: unknown) => ({ ok: false, verified: false, error: reasonOf(error) }));
  signal.removeEventListener("abort", cancel);
  stopWatching();
  // Both flags must be true: a reply with ok true, verified false and no error text becomes "The
  // field stayed empty."
  return reply.ok && reply.verified ? { ok: true } : { ok: false, error: reply.error ?? "The field stayed empty." };
}
