/*
 * Gives the remedies for a tab whose account doesn't match, each with a label, a hint and a `run`
 * already bound to the tab. A tab with another status gets an empty list, so callers can map the
 * result without asking first.
 */
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";

interface MismatchAction {
  label: string;
  /** What it does, in full. */
  hint: string;
  isSuggested?: boolean;
  run: () => void;
}

/** What the owner can do about a tab that shows another account than it should. */
export function mismatchActionsOf({ id, accountMatchStatus, expectedAccount, signedInAccount }: AgentTab): MismatchAction[] {
  if (accountMatchStatus !== "mismatch") return [];
  const useCurrent = {
    label: "Use Current",
    hint: "Keep using the currently signed-in account in this tab",
    run: () => dockedBrowserAgent.dismissTabMismatch(id),
  };
  // Without an expected account there is none to open, so keeping the current one is the whole
  // choice.
  if (!expectedAccount) return [useCurrent];
  const openOther = {
    label: `Open in ${expectedAccount} Profile`,
    hint: `Keep this tab on ${signedInAccount || "current account"} and open ${expectedAccount} in an isolated partition`,
    isSuggested: true,
    run: () => void dockedBrowserAgent.openTabInIsolatedProfile(id, expectedAccount),
  };
  return [useCurrent, openOther];
}
