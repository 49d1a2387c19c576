import { z } from "zod";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { createId } from "#common/ids.ts";
import { getShellBridge } from "../shell/shell-bridge.ts";
import type { Observable } from "../state/observable.ts";
import { storedList } from "../storage/stored-list.ts";

/** Some months of an owner who approves every step; the page's store is small. */
const mostReceipts = 1000;
/** The host takes a long list in pieces, and answers others in between. */
const atOnce = 100;

/** One decision for the audit trail. */
export interface AuditReceipt {
  category: string;
  action: string;
  target: string;
  outcome: string;
  actor: string;
  metadataSummary: string;
}

interface StoredReceipt extends AuditReceipt {
  id: string;
  timestamp: number;
  companyEntityId: string;
}

const receiptSchema: z.ZodType<StoredReceipt> = z.object({
  id: z.string(),
  timestamp: z.number(),
  companyEntityId: z.string(),
  category: z.string(),
  action: z.string(),
  target: z.string(),
  outcome: z.string(),
  actor: z.string(),
  metadataSummary: z.string(),
});

const receipts = storedList<StoredReceipt>({
  key: "daravor_audit_receipts_v1",
  schema: receiptSchema,
  idOf: ({ id }) => id,
  compare: (one, other) => one.timestamp - other.timestamp,
});
let handing: Promise<void> | null = null;

/** What the owner has decided, oldest first, as long as the host's audit log doesn't have it. @internal */
export const auditReceipts: Observable<readonly StoredReceipt[]> = receipts;

export function addAuditReceipt(receipt: AuditReceipt, companyEntityId: string): void {
  const clean = (text: string) => scrubSensitiveText(text).scrubbedText;
  const entry: StoredReceipt = {
    ...receipt,
    target: clean(receipt.target),
    metadataSummary: clean(receipt.metadataSummary),
    id: createId("aud", 4),
    timestamp: Date.now(),
    companyEntityId,
  };
  receipts.update((earlier) => [...earlier, entry].slice(-mostReceipts));
  void handOverReceipts();
}

/** Into the host's audit log, where nobody changes them unseen. Whatever goes wrong, they wait here for the next time. */
export function handOverReceipts(): Promise<void> {
  handing ??= handAll().catch(() => {}).finally(() => {
    handing = null;
  });
  return handing;
}

async function handAll(): Promise<void> {
  const { appendAuditEvents } = getShellBridge() ?? {};
  if (!appendAuditEvents) return;
  for (let next = receipts.getState().slice(0, atOnce); next.length > 0; next = receipts.getState().slice(0, atOnce)) {
    await appendAuditEvents(next.map(({ timestamp, metadataSummary, ...event }) => ({ ...event, at: timestamp, summary: metadataSummary })));
    // Another window may have handed over the same; the host knows them by their ids.
    const handed = new Set(next.map(({ id }) => id));
    receipts.update((current) => current.filter(({ id }) => !handed.has(id)));
  }
}
