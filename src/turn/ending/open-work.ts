import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { findBrokenCode, takeUnprovenFix } from "#agent/tools/unproven-changes.ts";
import { pendingHarvestSteps } from "#conversation/ledger/mission-checklist.ts";
import { someNames } from "#common/text/some-names.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import { announcesStep } from "#conversation/protocol/announced-step.ts";
import { lastWordsIn } from "#conversation/protocol/last-words.ts";
import { stepsLeftInPlan } from "#plans/store/missions/follow-missions.ts";
import { mayHaveMeantAction } from "../replies/actions-in-reply.ts";
import { isAsking, joinTexts } from "../replies/shown-text.ts";
import type { TurnRun } from "../turn-run.ts";
import { missingVerdict } from "./after-turn-checks.ts";
import { orSayHowItStands, tellOnce, type Reminder, type TurnEnd } from "./reminder.ts";
import { checkClaims } from "./unshown-claims.ts";

/** What is left to do, as the model hears it; null for nothing. */
type EndCheck = (end: TurnEnd) => Reminder | null | Promise<Reminder | null>;

const mostSteps = 6;

/** What a model easily leaves open, in the order in which it hears of it. The last one takes a request of its own. */
const checks: readonly EndCheck[] = [checkShownAction, checkAnnouncedStep, checkHarvest, checkPlan, checkVerdict, checkSummary, checkProof, checkCode, checkPage, checkClaims];

export function endOf(run: TurnRun, finish: AgentAction): TurnEnd {
  const said = lastWordsIn(finish);
  return { run, said, told: said || "Done.", isFinish: true };
}

export function plainEnd(run: TurnRun, said: string): TurnEnd {
  return { run, said, told: joinTexts(run.answer, said), isFinish: false };
}

/** What the model leaves open as it ends its turn; null when it may. What it insists on then stands in `run.doubt`. */
export async function findOpenWork(end: TurnEnd): Promise<Reminder | null> {
  for (const check of checks) {
    const reminder = await check(end);
    if (end.run.isStopped) return null;
    if (reminder) return reminder;
  }
  return null;
}

const missingAction = "[⚠️ SYSTEM]: Your reply held no action, so nothing was done. Write the action that you announced. If nothing is left to do, your reply stands as it is: write <vyra_action>{\"tool\":\"finish_task\"}</vyra_action> and nothing else.";
const actionInCode = `[⚠️ SYSTEM]: The action that your reply shows was not run: so written, it may be a quotation. If you want it run, write it as <vyra_action>{"tool":"navigate","url":"https://example.com"}</vyra_action>, with a tool that you have. If you only meant to show it, add only what the owner still has to know.`;

function wasJustAsked({ stepMessages }: TurnRun): boolean {
  return /_(?:retry|gate)_obs$/.test(stepMessages.at(-1)?.id ?? "");
}

function checkShownAction({ run, said, isFinish }: TurnEnd): Reminder | null {
  return !isFinish && !wasJustAsked(run) && mayHaveMeantAction(said) ? { text: actionInCode, isForMore: true } : null;
}

function checkAnnouncedStep({ run, said, isFinish }: TurnEnd): Reminder | null {
  return !isFinish && !wasJustAsked(run) && announcesStep(said, run.stepLog.length > 0) ? { text: missingAction, isForMore: true } : null;
}

/** The data that the owner wants and that nobody has fetched. */
function checkHarvest({ run, isFinish }: TurnEnd): Reminder | null {
  // Whoever only worked in files or with a connected service was asked for no site's data. And before the first step, it may have to ask.
  const isElsewhere = run.hasLooked && !run.hasBrowsed;
  if (isElsewhere || (!isFinish && run.stepLog.length === 0)) return null;
  const missing = pendingHarvestSteps(run.sessionId).map(({ label }) => label).join("; ");
  return tellOnce(run, "harvest", missing && `Not done yet: ${missing}. Go on, or tell the owner what keeps you from it, in an answer that takes the place of your last one.`);
}

/** Nobody ticks for it what it has left. */
function checkPlan({ run, isFinish }: TurnEnd): Reminder | null {
  const left = isFinish ? stepsLeftInPlan(run.sessionId) : [];
  return tellOnce(run, "plan", left.length > 0 && `Steps of the plan aren't ticked: ${escapeOutsideText(someNames(left.map((label) => `"${label}"`), mostSteps))}. Tick those that are done with set_task_checklist. The others stay open: say so in your "summary", and end the task again.`);
}

function checkVerdict({ run }: TurnEnd): Reminder | null {
  return tellOnce(run, "verdict", missingVerdict());
}

/** The model ends its work without a word, and the owner would never read what it has found. */
function checkSummary({ run, said, isFinish }: TurnEnd): Reminder | null {
  const isMissing = isFinish && !run.answer && !said;
  return tellOnce(run, "summary", isMissing && 'finish_task came without a "summary", so the owner would read no answer. Send it again with all that he wants to know in its "summary".');
}

/** Something failed, the model has changed files, and nobody has looked whether that mended it. */
function checkProof({ run }: TurnEnd): Reminder | null {
  const command = takeUnprovenFix(run.task);
  if (!command) return null;
  return { text: `[⚠️ SYSTEM]: "${escapeOutsideText(command)}" failed, and you haven't run it since your change. Run it again before you answer, or tell the owner that nobody has tried the change, in an answer that takes the place of your last one.` };
}

async function checkCode({ run }: TurnEnd): Promise<Reminder | null> {
  const text = await findBrokenCode(run.task, run.signal);
  return text ? { text } : null;
}

/** A page easily turns down what was entered, and nobody notices. With `finish_task`, the tool itself looks. */
function checkPage({ run, said, isFinish }: TurnEnd): Reminder | null {
  if (isFinish || !(run.hasDone || run.hasBrowsed) || isAsking(said)) return null;
  const { allowed, reason } = dockedBrowserAgent.validateFinishTaskClaim(said, run.goal);
  const reminder = tellOnce(run, "page", !allowed && `${reason} ${orSayHowItStands(run)}`);
  if (reminder && run.hasDone) run.doubt = "⚠️ Nothing has shown so far that this is done.";
  return reminder;
}
