// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { AuditEvent } from "#common/operations/recovery-operations.ts";
import { setShellBridge, type ShellBridge } from "../shell/shell-bridge.ts";
import { addAuditReceipt, auditReceipts, handOverReceipts } from "./audit-receipts.ts";

const receipt = { category: "human_approval", action: "click", target: "shop.test", outcome: "approved", actor: "human_approved", metadataSummary: "Click" };

it("hands each receipt to the host once, and keeps what the host hasn't taken", async () => {
  // No bridge is set yet, so the hand-over that this starts ends without calling anybody.
  addAuditReceipt(receipt, "tea");
  addAuditReceipt(receipt, "tea");
  const appendAuditEvents = vi.fn<(events: AuditEvent[]) => Promise<void>>().mockRejectedValueOnce(new Error("gone"));
  setShellBridge({ appendAuditEvents } as Partial<ShellBridge> as ShellBridge);
  // Nothing was awaited since the first add, so this joins the hand-over begun there, which found
  // no bridge. The host isn't called yet.
  await handOverReceipts();
  expect(auditReceipts.getState()).toHaveLength(2);
  // This starts the first call to the host, the one that is rejected. The next line waits for it,
  // and the one after sends all three again.
  addAuditReceipt(receipt, "tea");
  await handOverReceipts();
  await handOverReceipts();
  expect(auditReceipts.getState()).toEqual([]);
  expect(appendAuditEvents).toHaveBeenCalledTimes(2);
  expect(appendAuditEvents.mock.lastCall?.[0]).toHaveLength(3);
  expect(appendAuditEvents.mock.lastCall?.[0][0]).toMatchObject({ id: expect.any(String), companyEntityId: "tea", summary: "Click", at: expect.any(Number) });
});
