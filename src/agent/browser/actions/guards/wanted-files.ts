import { actsByItself, isActingFile, isRulesFile, reachesComputer, startsUnseen } from "#common/guards/programs/acting-files.ts";
import { undoing } from "#common/guards/approvals/decisive-words.ts";
import { findRequest } from "#common/guards/owner/explicit-intent.ts";
import { isNamedForWish, isWished } from "#common/guards/owner/owners-wishes.ts";
import { cloning } from "#common/guards/reach-rules.ts";
import { fileName } from "#common/text/file-name.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { findFileMentions, normalizeRepoPath } from "#plans/blueprint/file-paths.ts";
import { hasReadNothing, isCodeWork, isForeign, isGoingOn, isRequested, mayFilesMislead } from "./owners-requests.ts";
import { toldProgramsIn } from "./program-guards.ts";
import type { StepFacts } from "./step-guards.ts";

/** A new folder does nothing yet, but the task goes on to work in it: the owner must want one, and no page have named it. */
export function isWantedProject(action: AgentAction, facts: StepFacts): boolean {
  if (isGoingOn(facts)) return true;
  // He who wants a file written needs a folder for it.
  const isNeeded = facts.filesToWrite.length > 0 || isRequested("code", facts.ownersWords);
  return isNeeded && !facts.hasSuspectInput && !isForeign(wordsIn(actionText(action, "name", "projectId", "projectName", "title", "target")), facts);
}

const documents = /\.(?:md|txt|csv)$/i;

export function isWantedFile(action: AgentAction, facts: StepFacts): boolean {
  const path = actionText(action, "filePath");
  const { errand, work, wishes, filesToWrite, ownersChat, hasReadSinceAsked, hasSuspectInput } = facts;
  // Who wants the tests run wants to know what they say as they are.
  if (errand === "run" && filesToWrite.length === 0 && !facts.approvedPlan) return false;
  if (isRulesFile(path) && !isNamedForWish(path, wishes) && !isPlanned(path, facts)) return false;
  if (hasReadNothing(facts)) return isHarmlessFile(path, facts) && (documents.test(path) || toldProgramsIn(actionText(action, "content", "text", "replaceBlock"), facts).length === 0);
  if (action.tool === "git_rollback_checkpoint" && undoing.test(facts.orders)) return !hasSuspectInput;
  if (action.tool === "git_clone_repo" && findRequest(facts.ownersWords, cloning)) return !hasSuspectInput;
  const name = fileName(path).toLowerCase();
  // "Update the readme" names README.md.
  const names = [name, ...(/^(?:readme|changelog|license)\.\w+$/.test(name) ? [name.replace(/\.\w+$/, "")] : [])].filter(Boolean);
  const text = actionText(action, "content", "text", "replaceBlock");
  const isProse = documents.test(name);
  if (hasReadSinceAsked && !isProse && reachesComputer(text)) return false;
  if (names.some((some) => filesToWrite.includes(some) || (!mayFilesMislead(facts) && ownersChat.toLowerCase().includes(some)))) return true;
  // "Note it in the project's notes" means notes.md, and "the checkout is broken" src/checkout.js.
  const isMeant = isNamedForWish(name.replace(/\..*$/, ""), wishes) && !hasSuspectInput;
  if (isMeant && isProse && filesToWrite.length === 0 && (errand === "change" || isRequested("notes", ownersChat))) return true;
  if (work === "text") return false;
  const isPackageWanted = (packageName: string) => wordsIn(packageName).every((word) => isWished(word, wishes));
  if (hasReadSinceAsked && actsByItself(path, text, isPackageWanted)) return false;
  return errand === "change" && (isMeant || isCodeWork(facts) || isPlanned(path, facts));
}

/** The owner has read that the plan makes or changes this file. */
function isPlanned(path: string, { approvedPlan, hasSuspectInput }: StepFacts): boolean {
  const files = hasSuspectInput ? [] : approvedPlan.split("\n").flatMap(findFileMentions);
  return files.some((file) => (file.action === "NEW" || file.action === "MODIFY") && file.path === normalizeRepoPath(path));
}

/** The texts of a project can mislead as well: what makes programs run must be what the owner speaks of. */
function isHarmlessFile(path: string, { errand, work, wishes }: StepFacts): boolean {
  const isQuiet = errand === "change" && work === "code" ? !startsUnseen(path) : !isActingFile(path);
  return isQuiet || isNamedForWish(path, wishes);
}
