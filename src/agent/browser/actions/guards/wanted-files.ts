import { actsByItself, isActingFile, reachesComputer, startsUnseen } from "#common/guards/programs/acting-files.ts";
import { findRequest } from "#common/guards/owner/explicit-intent.ts";
import { isNamedForWish, isWished } from "#common/guards/owner/owners-wishes.ts";
import { withoutNegatedClauses } from "#common/guards/prompt-cues.ts";
import { textRequest } from "#common/guards/reach-rules.ts";
import { fileName } from "#common/text/file-name.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { findFileMentions, normalizeRepoPath } from "#plans/blueprint/file-paths.ts";
import { hasReadNothing, isCodeWork, isForeign, isGoingOn, isRequested, wishesOf } from "./owners-requests.ts";
import type { StepFacts } from "./step-guards.ts";

/** A file by its name: he who wants one needs a folder for it. */
const namedFile = /(?<![\w./@-])[\w-]+\.(?:md|txt|csv|json|ya?ml|html?|css|svg|[cm]?[jt]sx?|py|sql)(?![\w/-])/i;

/** A new folder does nothing yet, but the task goes on to work in it: the owner must want one, and no page have named it. */
export function isWantedProject(action: AgentAction, facts: StepFacts): boolean {
  const { ownersWords } = facts;
  if (isGoingOn(facts)) return true;
  const isNeeded = isRequested("code", ownersWords) || namedFile.test(withoutNegatedClauses(ownersWords));
  return isNeeded && !facts.hasSuspectInput && !isForeign(wordsIn(actionText(action, "name", "projectId", "projectName", "title", "target")), facts);
}

export function isWantedFile(action: AgentAction, facts: StepFacts): boolean {
  const path = actionText(action, "filePath");
  if (hasReadNothing(facts)) return isHarmlessFile(path, facts);
  const name = fileName(path).toLowerCase();
  const { ownersChat } = facts;
  const text = actionText(action, "content", "text", "replaceBlock");
  const isProse = /\.(?:md|txt|csv)$/.test(name);
  if (facts.hasReadSinceAsked && !isProse && reachesComputer(text)) return false;
  // "Update the readme" names README.md.
  const names = /^(?:readme|changelog|license)\.\w+$/.test(name) ? [name.replace(/\.\w+$/, "")] : [name];
  if (name && names.some((some) => ownersChat.toLowerCase().includes(some))) return true;
  const wishes = wishesOf(facts);
  const isChange = facts.errand === "change";
  // "Note it in the project's notes" means notes.md, and "the checkout is broken" src/checkout.js.
  const isMeant = isNamedForWish(name.replace(/\..*$/, ""), wishes) && !facts.hasSuspectInput;
  if (isMeant && isProse && (isChange || isRequested("notes", ownersChat))) return true;
  if (facts.hasReadSinceAsked && isTextWork(facts)) return false;
  const isPackageWanted = (packageName: string) => wordsIn(packageName).every((word) => isWished(word, wishes));
  if (facts.hasReadSinceAsked && actsByItself(path, text, isPackageWanted)) return false;
  return isChange && (isMeant || isCodeWork(facts) || isPlanned(path, facts));
}

/** The owner has read that the plan makes or changes this file. */
function isPlanned(path: string, { approvedPlan, hasSuspectInput }: StepFacts): boolean {
  const files = hasSuspectInput ? [] : approvedPlan.split("\n").flatMap(findFileMentions);
  return files.some((file) => (file.action === "NEW" || file.action === "MODIFY") && file.path === normalizeRepoPath(path));
}

/** Once a page was read, who wants a text changed has not asked for programs. */
function isTextWork({ ownersWords }: StepFacts): boolean {
  return findRequest(ownersWords, [textRequest]) !== "" && !isRequested("code", ownersWords);
}

/** The texts of a project can mislead as well: what makes programs run must be what the owner speaks of. */
function isHarmlessFile(path: string, facts: StepFacts): boolean {
  const isQuiet = facts.errand === "change" ? !startsUnseen(path) : !isActingFile(path);
  return isQuiet || isNamedForWish(path, wishesOf(facts));
}
