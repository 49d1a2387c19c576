import { isWished } from "#common/guards/owner/owners-wishes.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import type { Reach } from "#common/tools/tool-facts.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { vaultHandleIn } from "../../vault/vault-handle.ts";
import { hasReadNothing, isGoingOn, isRequested, mayFilesMislead, subjectOf } from "./owners-requests.ts";
import { isWantedProgram } from "./program-guards.ts";
import type { Objection, StepFacts } from "./step-guards.ts";
import { isWantedConsult } from "./wanted-consult.ts";
import { isWantedFile, isWantedProject } from "./wanted-files.ts";
import { isWantedNote } from "./wanted-notes.ts";

export const pageGivesOrders = "A page in this chat tries to give the agent orders, and";

/**
 * What reaches further than a page must be the owner's own wish once words from outside may have led the model here. Whose wish it
 * is, shows in what the step is about: the owner has named it, or the task was at it before it read anything.
 */
export function checkReach(action: AgentAction, facts: StepFacts): Objection | null {
  const reach = factsOfTool(action.tool)?.reach ?? (vaultHandleIn(action) ? "vault" : null);
  // Nothing that he has asked for earlier counts for what somebody else has begun.
  const ownersChat = facts.ownersWords && facts.ownersChat;
  if (!reach || isWanted(reach, action, { ...facts, ownersChat })) return null;
  // A plan that nobody has asked for is an answer.
  if (reach === "plans" && facts.errand === "look") return { kind: "refuse", text: "🚫 The owner has asked for no plan, so none was saved. Tell him in your reply what he wants to know." };
  const why = facts.hasSuspectInput ? `${pageGivesOrders} you` : "You";
  return { kind: "ask", isDoubt: reach !== "money", reason: `${why} have not asked for this step yourself.`, settles: `${reach}: ${subjectOf(action)}` };
}

function isWanted(reach: Reach, action: AgentAction, facts: StepFacts): boolean {
  switch (reach) {
    case "money":
      return false;
    case "computer":
      return isWantedProgram(action, facts);
    case "code":
      return action.tool === "create_coding_project" ? isWantedProject(action, facts) : isWantedFile(action, facts);
    case "vault":
      return hasReadNothing(facts) || isRequested(reach, facts.ownersChat) || (!facts.hasSuspectInput && !movesEntry(action));
    case "notes":
    case "bots":
      return isWantedNote(reach, action, facts);
    case "plans":
      return isWantedPlan(facts);
    case "camera":
      return hasReadNothing(facts) || (!facts.hasSuspectInput && cameras.some((word) => isWished(word, facts.ordered)));
    case "services":
      return !hasBeenOutside(facts) || isWantedNote(reach, action, facts) || isWantedConsult(action, facts);
    default:
      return hasReadNothing(facts) || isWantedNote(reach, action, facts);
  }
}

const cameras = ["camera", "webcam", "kamera", "cámara", "caméra", "photo", "foto"];

function hasBeenOutside({ hasReadOutside, hasSuspectInput }: StepFacts): boolean {
  return hasReadOutside || hasSuspectInput;
}

/** Later tasks work from it, and few would look for a page's wish there. */
function isWantedPlan(facts: StepFacts): boolean {
  const { errand, executionMode, approvedPlan, ownersTask, hasSuspectInput, wordOrigins } = facts;
  const hasReadTexts = hasBeenOutside(facts) || (mayFilesMislead(facts) && (wordOrigins.inFiles?.size ?? 0) > 0);
  if (!hasReadTexts || isRequested("plans", ownersTask)) return true;
  return !hasSuspectInput && (executionMode === "plan" || approvedPlan !== "" || (errand === "change" && isGoingOn(facts)));
}

/** A saved sign-in goes to its own site alone, unless somebody gives it another address first. */
function movesEntry({ tool }: AgentAction): boolean {
  return tool === "save_vault" || tool === "vault_set";
}
