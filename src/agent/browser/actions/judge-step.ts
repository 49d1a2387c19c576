import { factsOfTool } from "#common/tools/all-tools.ts";
import { getSettledQuestions } from "#conversation/limits/settled-questions.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { browserTools } from "./browser-tools.ts";
import { describeStep } from "./describe-step.ts";
import { isGravePress } from "./guards/element-guards.ts";
import { noteLookedAt } from "./guards/free-address.ts";
import { openingOf } from "./guards/known-openings.ts";
import { inPlanMode } from "./guards/plan-mode-refusal.ts";
import { guardAgentStep, type Question, type Refusal, type Ruling, type StepFacts } from "./guards/step-guards.ts";
import { forgetToldChoices, mayTellByChoice } from "./guards/told-choices.ts";
import { wantedAddress } from "./guards/wanted-address.ts";
import { doneBefore, noteDone } from "./press/done-before.ts";
import { keepReading } from "./press/known-readings.ts";
import { pressesButton } from "./press/press-of-step.ts";
import { noteChangeByTool } from "./press/sent-deeds.ts";
import { keepFound, noteFinding, wasFoundBefore, type Entry } from "./second-look/found-entries.ts";
import { lookAtStep, mayGoOn, moreToAsk, reasonToAsk, tellDenied, tellUnasked } from "./second-look/look-at-step.ts";
import { checkRunBy, isKnownCheck, keepCheck } from "./commands/known-checks.ts";
import { onlyAdds } from "./commands/only-adds.ts";
import { scriptsRunBy } from "./commands/scripts-run.ts";
import type { SecondLook } from "./second-look/second-look.ts";
import { noteChange } from "./second-look/steps-done.ts";
import type { StepResult } from "./step-result.ts";
import type { ToolStep } from "./tool-step.ts";
import { noteFreed } from "./unseen-changes/by-free-steps.ts";
import { followOthers } from "./unseen-changes/by-others-here.ts";
import { newestUnseenFor, noteToldOf } from "./unseen-changes/for-command.ts";

/** `settles` is what the owner's yes allows for the rest of the chat; "" where he is asked each time. `afterNo` is what the model hears with his no. */
export type Verdict = Refusal | { kind: "run" } | ({ kind: "ask"; settles: string; afterNo: string } & Question);

/** Where nothing goes by them, they only put something new beside it, which he can delete. */
const addsOnly = new Set(["write_code_file", "save_memory"]);
/** By task, the steps that a second look has found to be asked for. */
const foundAsked = new WeakMap<TaskFacts, Set<string>>();
/** Those of them that do no harm a second time. */
const repeatable = new WeakMap<TaskFacts, Set<string>>();

/**
 * Whether a step may run. In this order: what is refused; what only the owner can allow; what facts set free; and for all else, a second look by
 * somebody who has read nothing but the owner's words. `findEntries`: what the same reply goes on to do in the page.
 */
export async function judgeStep(
  step: ToolStep, facts: StepFacts, ruling: Ruling = guardAgentStep(step.action, facts), findEntries: () => Promise<readonly Entry[]> = async () => [],
): Promise<Verdict> {
  if (ruling.kind === "refuse") return ruling;
  if (ruling.kind === "run") return { kind: "run" };
  if (ruling.kind === "ask" && ruling.programs) return { ...ruling, settles: "", afterNo: " No program of this project may run for now. Do what can be done without that." };
  if (ruling.kind === "ask") {
    // He decides in any case, and hears what is amiss.
    const records = (await recordsTouchedBy(step)) ?? [];
    const look = facts.isOwnersStep ? null : await lookAtStep(step, facts, { records });
    const reason = [ruling.reason, ...records.map((record) => `Until now: ${record}`), look?.unasked && reasonToAsk(look)].filter(Boolean).join("\n");
    return refusalOf(look) ?? { ...ruling, deed: look?.deed ?? "", reason, more: moreToAsk(step, facts), settles: "", afterNo: tellUnasked(look) };
  }
  // The same command is another one once its script has changed. What that loads changes with each piece of work.
  const deed = [nameOf(step, facts), ...(await scriptsRunBy(step, { withLoaded: false }))].join("\n");
  // But nobody has looked at what others have written since, nor at what free steps have changed.
  const newestUnseen = await newestUnseenFor(step);
  const name = [deed, newestUnseen].filter(Boolean).join("\n");
  const before = countsEachTime(step, facts) && !has(repeatable, step.task, deed) ? doneBefore(step.task, step, nameOf(step, facts)) : "";
  const mayRepeat = !before && !isGravePress(step.action, facts) && !mayTellByChoice(step.action, facts);
  if (mayRepeat && (has(foundAsked, step.task, name) || getSettledQuestions(step.task.sessionId).has(name))) return { kind: "run" };
  const keepAsked = () => note(foundAsked, step.task, name);
  if (!before && wasFoundBefore(step.task, { action: step.action, facts })) {
    keepAsked();
    return { kind: "run" };
  }
  if (!facts.changedSecrets?.length && (await onlyAdds(step, facts))) {
    noteFreed(step);
    return { kind: "run" };
  }
  const records = await recordsTouchedBy(step);
  // It can be taken back, and nobody has led there.
  if (records?.length === 0 && !facts.hasReadOutside) return { kind: "run" };
  // A new page that he only reads is like an answer in the chat.
  if (records?.length === 0 && step.action.tool === "open_bot_workspace_ui" && (await import("#agent/tools/bot-app-tools.ts")).onlyShows(step.action)) return { kind: "run" };
  const check = await checkRunBy(step, newestUnseen);
  if (isKnownCheck(check)) return { kind: "run" };
  await followOthers(step);
  const look = await lookWithOthers(step, facts, { entries: await findEntries(), records: records ?? [], doneBefore: before });
  const refusal = refusalOf(look) ?? refusalInPlan(look, facts);
  if (refusal) return refusal;
  if (!mayGoOn(look)) {
    const settles = look?.pays || !mayRepeat ? "" : name;
    return { kind: "ask", text: describeStep(step.action, facts), deed: look?.deed ?? "", reason: reasonToAsk(look), more: moreToAsk(step, facts), settles, afterNo: tellUnasked(look) };
  }
  forgetToldChoices(step, facts);
  noteFinding(step.task, { action: step.action, facts });
  keepAsked();
  await noteToldOf(step, newestUnseen);
  if (look?.mayRepeat) {
    note(repeatable, step.task, deed);
    keepCheck(check);
  } else repeatable.get(step.task)?.delete(deed);
  return { kind: "run" };
}

/** One look at all that a reply does in a page together. Where it has a doubt, another one at this step alone: the owner is asked about no other. */
async function lookWithOthers(step: ToolStep, facts: StepFacts, { entries, ...known }: { entries: readonly Entry[]; records: readonly string[]; doneBefore: string }): Promise<SecondLook | null> {
  const address = browserTools.has(step.action.tool) ? wantedAddress(step.action) : "";
  const opening = address ? openingOf(address) : facts.service?.reading?.unproven;
  const lookAt = (together: readonly Entry[]) => lookAtStep(step, facts, { ...(opening && { sending: [opening] }), ...known, entries: together });
  let look = await lookAt(entries);
  if (mayGoOn(look)) keepFound(step.task, entries);
  else if (look && entries.length > 0) look = await lookAt([]);
  if (address) noteLookedAt(address);
  if (opening && !address && look?.reads.includes(1)) keepReading(opening, []);
  return look;
}

/** He has said no to it in other words. */
function refusalOf(look: SecondLook | null): Refusal | null {
  return look?.isDenied ? { kind: "refuse", text: tellDenied(look), summary: "The owner has denied this before" } : null;
}

/** Of a call that others have described, plan mode lets out only what is sure to read. */
function refusalInPlan(look: SecondLook | null, { executionMode, service }: StepFacts): Refusal | null {
  const mayChange = executionMode === "plan" && service?.reading?.unproven && !look?.reads.includes(1);
  return mayChange ? { kind: "refuse", text: inPlanMode("the call was not made, as it may change something") } : null;
}

/** To be called with a step that has run: a message that he wants once is not to leave again. */
export function noteStepDone(step: ToolStep, facts: StepFacts, { mayBeDone = false }: Pick<StepResult, "mayBeDone"> = {}): void {
  const { effect, reach } = factsOfTool(step.action.tool) ?? {};
  if (effect === "changes" && reach !== "plans" && !browserTools.has(step.action.tool)) {
    noteChangeByTool(step.task);
    if (!facts.service?.reading) noteChange(step.task, step.action);
  }
  if (countsEachTime(step, facts)) noteDone(step.task, step, [nameOf(step, facts)], { isUnsure: mayBeDone });
}

/** What a page sends is judged for itself, where it can be held. A file only becomes the same again. */
function countsEachTime({ action }: ToolStep, { holdsSending, service }: StepFacts): boolean {
  const { effect, files } = factsOfTool(action.tool) ?? {};
  return browserTools.has(action.tool) ? !holdsSending && pressesButton(action) : effect === "changes" && !files && !service?.reading;
}

function has(steps: typeof foundAsked, task: TaskFacts, name: string): boolean {
  return steps.get(task)?.has(name) === true;
}

function note(steps: typeof foundAsked, task: TaskFacts, name: string): void {
  steps.set(task, (steps.get(task) ?? new Set()).add(name));
}

/** Whether a second look at the step itself has found in this task that the owner has asked for it. */
export function isFoundAsked(step: ToolStep, facts: StepFacts): boolean {
  return has(foundAsked, step.task, nameOf(step, facts));
}

/** What stands until now where a step changes or deletes something; null where nothing is known of that. */
async function recordsTouchedBy(step: ToolStep): Promise<string[] | null> {
  const { action, task } = step;
  if (action.tool === "open_bot_workspace_ui") return (await import("#agent/tools/bot-app-tools.ts")).findReplacedApp(action, task);
  if (factsOfTool(action.tool)?.reach === "records") return (await import("#agent/tools/record-tools.ts")).findTouchedRecords(action, task);
  const goes = browserTools.has(action.tool) ? [] : await (await import("#agent/tools/what-goes.ts")).findWhatGoes(step);
  return goes.length > 0 || addsOnly.has(action.tool) ? goes : null;
}

/** Two rows of a list have the same buttons, and a number soon means another element. Each project has its own "deploy.sh". */
function nameOf({ action, task }: ToolStep, facts: StepFacts): string {
  return browserTools.has(action.tool) ? `${describeStep(action, facts)}\n${facts.currentUrl}` : JSON.stringify([action, task.project?.path]);
}
