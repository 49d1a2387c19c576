/*
 * Keeps the owner's decisions in a stored list, limited in length and checked against a schema. A
 * new receipt is scrubbed, stamped with id, time and company, and put at the end; others read the
 * list through the observable.
 */
import { z } from "zod";
import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import { createId } from "#common/ids.ts";
import type { Observable } from "#platform/state/observable.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import type { AuditReceipt } from "./autonomy-contract.ts";

/** Some months of an owner who approves every step; the page's store is small. */
const mostReceipts = 1000;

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
  // Ascending by time, which the cut in `addAuditReceipt` relies on: the end of the list is the
  // newest.
  compare: (one, other) => one.timestamp - other.timestamp,
});

/** What the owner has decided, oldest first. Nothing changes a receipt later. */
export const auditReceipts: Observable<readonly StoredReceipt[]> = receipts;

export function addAuditReceipt(receipt: AuditReceipt, companyEntityId: string): void {
  const clean = (text: string) => scrubSensitiveText(text).scrubbedText;
  // The spread comes first, so the scrubbed texts and the stamps below replace whatever the
  // receipt brought under those names.
  const entry: StoredReceipt = {
    ...receipt,
    target: clean(receipt.target),
    metadataSummary: clean(receipt.metadataSummary),
    id: createId("aud", 4),
    timestamp: Date.now(),
    companyEntityId,
  };
  // A negative start keeps the end of the list: with 1000 stored, the next receipt pushes out the
  // oldest.
  receipts.update((earlier) => [...earlier, entry].slice(-mostReceipts));
}
