/*
 * Carries a project's rules from one version of a plan to the next. Derivation adds a rule's text
 * once its trigger matches and drops none that is already pinned. Application takes such a list
 * and rewrites or warns about Prisma blocks that go against it. The two steps share only the
 * rule's text, whose name before the colon serves as its id.
 */
import { prismaFence } from "./section-details.ts";

/** Rules that a plan keeps once its text has shown the need for them. */
const invariants = [
  {
    trigger: /\btenantId\b/,
    text: "MULTI_TENANT_KEY: Use `tenantId` (never `companyId`) in Prisma models and queries.",
  },
  {
    trigger: /\b(?:amountCents|debitCents|creditCents|integer\s+cents)\b/i,
    text: "CURRENCY_TYPE: Store monetary ledger/split/payroll values as integer cents (`Int` `*Cents`), avoiding floating/Decimal drift.",
  },
  {
    trigger: /HUMAN-APPROVAL-LOCK/i,
    text: "DISBURSEMENT_GATE: Retain mandatory `[🔒 HUMAN-APPROVAL-LOCK]` gate before any payroll or external payout.",
  },
  {
    trigger: /Zero third-party vendor mentions|Authoritative Sub-Ledger/i,
    text: "WHITE_LABEL_SUBLEDGER: Zero customer-facing third-party vendor branding (`QuickBooks`, `Jobber`, `Stripe`) on portals/invoices.",
  },
];

export function derivePinnedInvariants(markdown: string, existing: readonly string[]): string[] {
  const shown = invariants.filter(({ trigger }) => trigger.test(markdown)).map(({ text }) => text);
  // The set compares whole texts, so a reworded rule would stand beside its old wording in a list
  // pinned earlier.
  return [...new Set([...existing, ...shown])];
}

export function applyPinnedInvariants(markdown: string, pinned: readonly string[]): { markdown: string; warnings: string[] } {
  const isPinned = (name: string) => pinned.some((text) => text.startsWith(`${name}:`));
  // With its g flag the pattern makes match give whole blocks; test would carry a position over to
  // the next call.
  const shows = (word: RegExp) => markdown.match(prismaFence)?.some((fence) => word.test(fence)) ?? false;
  const warnings: string[] = [];
  let text = markdown;
  if (isPinned("MULTI_TENANT_KEY") && shows(/\bcompanyId\b/)) {
    // Prose and other code keep the old name, as do longer words such as companyIds.
    text = markdown.replace(prismaFence, (fence) => fence.replace(/\bcompanyId\b/g, "tenantId"));
    warnings.push("Normalized Prisma `companyId` -> `tenantId` to match project schema invariant");
  }
  if (isPinned("CURRENCY_TYPE") && shows(/\bDecimal\b/)) {
    warnings.push("Note: Prisma block includes `Decimal`; verify alignment with locked Integer-Cents (`*Cents Int`) invariant");
  }
  return { markdown: text, warnings };
}
