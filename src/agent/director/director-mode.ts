// Not built yet.
import type { DockedBrowserAgent } from "../browser/core/contract.ts";

/** A check of what a coding program has built or mended. */
export interface DirectorQaSession {
  signalId: string;
  signalTitle: string;
  milestoneId?: string;
}

export function getActiveDirectorQaSession(_agent: DockedBrowserAgent): DirectorQaSession | null {
  return null;
}

/** Whether enough was seen to call the check passed. */
export function evaluateActiveDirectorQaGate(_agent: DockedBrowserAgent): { allowed: boolean } {
  return { allowed: false };
}
