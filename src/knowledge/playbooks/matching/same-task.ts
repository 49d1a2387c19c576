import { findVerifiedHiveWorkflow } from "../playbook-lookup.ts";
import type { SitePlaybook } from "../playbook-types.ts";
import { tokenizePromptIntent } from "./prompt-intent.ts";

/**
 * The learned way of the very task that a prompt sets. Whoever wants to create an invoice is told besides how invoices are
 * found, but goes his own way.
 */
export function findWayOfTask(prompt: string, address?: string): SitePlaybook | null {
  const playbook = findVerifiedHiveWorkflow(prompt, address);
  const { actionTokens } = tokenizePromptIntent(prompt);
  return playbook && actionTokens.every((token) => playbook.intentSummary.includes(token)) ? playbook : null;
}
