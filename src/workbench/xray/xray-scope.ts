import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { approvedScope } from "#conversation/intent/build-approval.ts";
import { isReconRequest } from "#conversation/intent/recon-request.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import type { XRayProposal, XRayScopeApproval } from "./xray-proposal.ts";

/** What the owner wants of an app that he has inspected. */
type XRayCue = "none" | "explain" | "merge_active_project" | "clone_new_project";

const ownWork = "(?:\\w+ ){0,2}(?:app|code|product|program|project|shop|site|software|store|website)";
const merging = phrasePattern(`(?:in|into|to) (?:my|our) (?:own )?${ownWork}`, "(?:add|harvest) .{0,60}features? .{0,20}(?:in|into|to) (?:my|our|this)");
const rebuilding = phrasePattern(
  "clone", "copy", "recreate", "rebuild", "from scratch", "new project", "(?:app|shop|site|website|program) like", "same (?:app|shop|site|website|program)",
);

const proposals = chatFact<XRayProposal | undefined>(undefined);
/** Whether the proposal stands on no reply yet. */
const isUnshown = chatFact(false);
const approvals = chatFact<XRayScopeApproval | null>(null);

/** Where no rule knows the words, as in "Clone tea.test", a model may have told that they are about somebody's app: `isRecon`. */
export function detectXRayCue(goal: string, isRecon = isReconRequest(goal)): { kind: XRayCue } {
  if (approvedScope.test(goal) || !isRecon) return { kind: "none" };
  if (merging.test(goal)) return { kind: "merge_active_project" };
  return { kind: rebuilding.test(goal) ? "clone_new_project" : "explain" };
}

export function keepXRayProposal(proposal: XRayProposal): void {
  proposals.set(proposal.sessionId, proposal);
  isUnshown.set(proposal.sessionId, true);
}

/** For the reply of the turn that has made it: there the owner decides. */
export function takeNewXRayProposal(sessionId: string): XRayProposal | undefined {
  const isNew = isUnshown.get(sessionId);
  isUnshown.forget(sessionId);
  return isNew ? proposals.get(sessionId) : undefined;
}

/** What the last inspection of this chat proposes to build, until the owner has decided or turned to something else. */
export function getPendingXRayProposal(sessionId: string): XRayProposal | null {
  return isStillAbout(sessionId) ? (proposals.get(sessionId) ?? null) : null;
}

/** What the owner has approved in the chat whose turn runs, as long as it is about that. */
export function getApprovedXRayScope(): XRayScopeApproval | null {
  const sessionId = getTurnSessionId();
  return isStillAbout(sessionId) ? approvals.get(sessionId) : null;
}

/** Ends the pending proposal of the chat. */
export function recordXRayScopeApproval(sessionId: string, approval: XRayScopeApproval): void {
  proposals.forget(sessionId);
  approvals.set(sessionId, approval);
}

function isStillAbout(sessionId: string): boolean {
  const intent = getSessionIntentClassification(sessionId);
  return !intent || intent.kind === "xray_architecture_recon";
}
