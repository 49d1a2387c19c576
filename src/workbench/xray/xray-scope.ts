// Not built yet.
import type { XRayProposal, XRayScopeApproval } from "./xray-proposal.ts";

/** What the last inspection of this chat proposes to build, until the owner has decided. */
export function getPendingXRayProposal(_sessionId: string): XRayProposal | null {
  return null;
}

/** What the owner has approved in the chat on screen. */
export function getApprovedXRayScope(): XRayScopeApproval | null {
  return null;
}

/** Ends the pending proposal of the chat. */
export function recordXRayScopeApproval(_sessionId: string, _approval: XRayScopeApproval): void {}

export function detectXRayCue(_goal: string): { kind: string } {
  return { kind: "none" };
}
