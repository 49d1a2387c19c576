import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { takeUnprovenFix } from "#agent/tools/unproven-changes.ts";
import { hasPlan } from "#bots/manager/active-task.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { pendingHarvestSteps } from "#conversation/ledger/mission-checklist.ts";
import { lastParagraphOf } from "#conversation/ledger/prompt-intents.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { announcesStep } from "#conversation/protocol/announced-step.ts";
import { claimsEnd, promisesLater } from "#conversation/protocol/claimed-deed.ts";
import { lastWordsIn } from "#conversation/protocol/last-words.ts";
import type { TurnRun } from "../turn-run.ts";
import { mayHaveMeantAction } from "./actions-in-reply.ts";
import { missingVerdict } from "./after-turn-checks.ts";
import { findDoubt } from "./shown-deeds.ts";

const missingAction = "[⚠️ SYSTEM]: Your reply held no action, so nothing was done. Write the action that you announced. If nothing is left to do, add only what the owner still has to know.";
const actionInCode = "[⚠️ SYSTEM]: The action in your code block was not run: there it may be a quotation. Write it without the code block if you want it run. If you only meant to show it, add only what the owner still has to know.";

interface Reminder {
  observation: string;
  /** "gate_obs" when the owner has his answer all the same. */
  kind: "retry_obs" | "gate_obs";
}

/** What the model leaves open when it stops acting; null when it may stop. */
export function openWork(run: TurnRun, said: string): Reminder | null {
  const hasActed = run.stepLog.length > 0;
  const wasJustAsked = /_(?:retry|gate)_obs$/.test(run.stepMessages.at(-1)?.id ?? "");
  if (!wasJustAsked && mayHaveMeantAction(said)) return { observation: actionInCode, kind: "retry_obs" };
  // "I'll do that every Monday" is no step for now.
  if (!wasJustAsked && announcesStep(said, hasActed) && !promisesLater(said)) return { observation: missingAction, kind: "retry_obs" };
  const observation = (hasActed && missingHarvest(run)) || missingVerdict(run) || missingProof(run) || missingDeed(run, said) || overlookedRefusal(run, said);
  return observation ? { observation, kind: "gate_obs" } : null;
}

/** The data that the owner wants and that nobody has fetched. The model hears of it once, then its word counts. */
export function missingHarvest(run: TurnRun): string {
  // Whoever only worked in files or with a connected service was asked for no site's data.
  const isElsewhere = run.hasLooked && !run.hasBrowsed;
  const missing = run.knowsOfHarvest || isElsewhere ? [] : pendingHarvestSteps(run.sessionId).map(({ label }) => label);
  if (missing.length === 0) return "";
  run.knowsOfHarvest = true;
  return `[⚠️ SYSTEM]: Not done yet: ${missing.join("; ")}. Go on, or tell the owner what keeps you from it, in an answer that takes the place of your last one.`;
}

/** Something failed, the model has changed files, and nobody has looked whether that mended it. */
export function missingProof({ task }: TurnRun): string {
  const command = takeUnprovenFix(task);
  if (!command) return "";
  return `[⚠️ SYSTEM]: "${escapeOutsideText(command)}" failed, and you haven't run it since your change. Run it again before you answer, or tell the owner that nobody has tried the change, in an answer that takes the place of your last one.`;
}

/** The model says more than its steps show. It hears of that once; after that, the owner reads what they show. */
export function missingDeed(run: TurnRun, said: string): string {
  const doubt = run.knowsOfDoubt ? null : findDoubt(run, said);
  return doubt ? sayDoubt(run, doubt.toModel) : "";
}

/** A page easily turns down what was entered, and nobody notices. With `finish_task`, the tool itself looks. */
function overlookedRefusal(run: TurnRun, said: string): string {
  if (!run.hasDone || run.knowsOfDoubt || !claimsEnd(said)) return "";
  const { allowed, reason } = dockedBrowserAgent.validateFinishTaskClaim(said, run.goal);
  return allowed ? "" : sayDoubt(run, reason);
}

function sayDoubt(run: TurnRun, fact: string): string {
  run.knowsOfDoubt = run.isAnswerInDoubt = true;
  return `[⚠️ SYSTEM]: Your answer says more than your steps show. ${fact} Do what is missing, or tell the owner how it really stands, in an answer that takes the place of your last one. If you only speak of what was done in an earlier turn, say so.`;
}

/** The model ends its work without a word, and the owner would never read what it has found. It hears of that once. */
export function missingAnswer(run: TurnRun, end: AgentAction): string {
  // The end itself stands in the log already.
  const hasWorked = run.stepLog.length > 1;
  if (!hasWorked || run.knowsOfMissingAnswer || run.answer || lastWordsIn(end)) return "";
  run.knowsOfMissingAnswer = true;
  return '[⚠️ SYSTEM]: finish_task came without a "summary", so the owner would read no answer. Send it again with all that he wants to know in its "summary".';
}

/** With its answer the model has done what it could: a later turn takes the task up again only where the owner wants that. */
export async function endTask({ request }: TurnRun, answer: string): Promise<void> {
  if (!botManager.concernsActiveTask(request)) return;
  const lastParagraph = lastParagraphOf(answer);
  if (/[?？]\W*$/.test(lastParagraph)) return void (await botManager.pauseActiveTaskForUser(lastParagraph));
  const task = botManager.getActiveTaskArtifact();
  const steps = task && hasPlan(task) ? task.checklist : [];
  const left = steps.filter(({ status }) => status === "pending" || status === "in_progress").length;
  // The answer itself is the last step of many a plan.
  if (left <= 1) await botManager.completeActiveTask(answer);
  // A plan of which nothing was ever ticked off doesn't tell how far the task is.
  else if (left === steps.length) await botManager.clearActiveTask();
}
