// Not built yet.
import type { DockedBrowserAgent } from "../core/contract.ts";

/** What the agent has brought into safety in the chat on screen. */
export interface SessionKeyProof {
  recentCapturedCount: number;
  verifiedWriteCount: number;
  saveCount: number;
}

export function getSessionKeyProofSummary(_agent: DockedBrowserAgent): SessionKeyProof {
  return { recentCapturedCount: 0, verifiedWriteCount: 0, saveCount: 0 };
}
