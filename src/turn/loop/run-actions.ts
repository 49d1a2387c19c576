import { beginStep, stepSoFar } from "#agent/browser/actions/step-so-far.ts";
import { outcomeShown, type StepOutcome, type StepResult } from "#agent/browser/actions/step-result.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { elementNumberIn } from "#agent/browser/page/element-number.ts";
import { rememberPage } from "#agent/browser/session-memory/learning/learned-way.ts";
import { notePagelessStep } from "#agent/director/qa/pageless-work.ts";
import { watchControls } from "#agent/director/qa/unresponsive-controls.ts";
import { findBrokenCode } from "#agent/tools/unproven-changes.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { ownerHadBrowser } from "#common/tools/step-in-words.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { lastWordsIn, questionIn } from "#conversation/protocol/last-words.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { interpretFinishTaskRejection } from "#conversation/session/turn-goal.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { TurnEnding } from "../ending/finish-turn.ts";
import { waitedForYes } from "../context/previous-steps.ts";
import { endOf, findOpenWork } from "../ending/open-work.ts";
import { isOvertaken, noteDeed } from "../ending/shown-deeds.ts";
import { withoutOutdatedReadings } from "../replies/page-readings.ts";
import { joinTexts } from "../replies/shown-text.ts";
import { moveChatToProject } from "../sessions/follow-chat-project.ts";
import { visitProject } from "../sessions/visit-project.ts";
import type { TurnRun } from "../turn-run.ts";
import type { LoopWatch } from "./loop-watch.ts";
import { stepLabel, stepNote } from "./step-label.ts";
import { traceTask } from "./task-trace.ts";
import { withPagesAnswer } from "./turned-down.ts";
import { isPageProgress, recordStep, type DoneStep } from "./workflow-recorder.ts";

/** A model that writes more at once has not looked at what it did. */
const longestBatch = 12;

const heldEnd = "[⚠️ SYSTEM]: finish_task was held back: you wrote its summary before you could see what came of the steps beside it. Look at that now: if they worked, don't repeat them, only answer the owner.";

export interface BatchResult {
  /** What the model reads next. */
  observation: string;
  /** The actions that were run, each with its fault if it has one. */
  notes: string[];
  /** One of the actions ended the turn. */
  closing: TurnEnding | undefined;
}

/** Whether only its result tells what has come of it: a page may refuse what is sent, and a test fail. */
function hasOpenResult({ tool }: AgentAction): boolean {
  const facts = factsOfTool(tool);
  return facts?.effect === "changes" && (tool in browserToolFacts || facts.reach === "computer");
}

/** Runs the actions of one reply, one after the other, until one fails or ends the turn. */
export async function runActions(run: TurnRun, wanted: readonly AgentAction[], watch: LoopWatch): Promise<BatchResult> {
  const actions = wanted.some(hasOpenResult) ? wanted.filter(({ tool }) => tool !== "finish_task") : wanted;
  const results: string[] = [];
  const notes: string[] = [];
  let closing: TurnEnding | undefined;
  let warning = "";
  // The page may have changed by the time that they are left out.
  const wishes = actions.slice(0, longestBatch).map((action) => stepNote(action, nameShownOf(action)));
  for (const [index, action] of actions.slice(0, longestBatch).entries()) {
    const done = await runAction(run, action, actions.slice(index + 1, longestBatch));
    if (run.isStopped) break;
    const { outcome, text, endsBatch, turnedDown } = done.result;
    results.push(`${stepLabel(action)}\n${text}`);
    notes.push(withFault(stepNote(action, done.result.target), outcomeShown(done.result)));
    const { activeDirectorQaSession: test } = dockedBrowserAgent;
    if (test) {
      notePagelessStep(test, action, done.result);
      await watchControls(dockedBrowserAgent, action, done.result.label);
    }
    const { level, reason } = await watch.check(done);
    warning = escapeOutsideText(reason);
    closing = closingOf(done) ?? (level === "halt" ? endStuckTurn(reason) : undefined);
    if (closing || outcome !== "done" || endsBatch || turnedDown) break;
  }
  const observation = [
    observationOf(withoutOutdatedReadings(results), actions.length, wishes.slice(results.length)),
    !closing && (await findBrokenCode(run.task, run.signal)),
    warning && `[⚠️ SYSTEM]: ${warning}`,
    actions.length < wanted.length && heldEnd,
  ].filter(Boolean).join("\n\n");
  return { observation, notes, closing };
}

async function runAction(run: TurnRun, action: AgentAction, nextActions: readonly AgentAction[]): Promise<DoneStep> {
  const shown = nameShownOf(action);
  const begun = stepLabel(action, shown);
  run.stepLog.push(begun);
  chatStore.patchMessage(run.sessionId, run.replyId, {
    executedActions: [...run.stepLog],
    liveStepStatus: `${run.stepPrefix}Step ${run.step}: ${begun}`,
  });
  const urlBefore = dockedBrowserAgent.getState().currentUrl;
  const { currentVisibleAlerts: alerts, currentVisibleFullPageText: text } = dockedBrowserAgent;
  const before = { url: urlBefore, alerts, text, at: performance.now() };
  const wasShown = rememberPage(dockedBrowserAgent);
  beginStep(run.task);
  const result = (action.tool === "finish_task" && (await refuseToFinish(run, action)))
    || (await withPagesAnswer(run, action, await dockedBrowserAgent.runStep(action, { signal: run.signal, task: run.task, nextActions }), before));
  const isOnlyAsked = asksHow(action, result);
  if (!isOnlyAsked) await noteDeed(run, action, result, before);
  const label = stepLabel(action, (result.target ?? stepSoFar(run.task).target) || shown);
  const unfinished = run.isStopped && result.outcome !== "done" ? howFar(run) : isOvertaken(action, result, before) && ownerHadBrowser;
  run.stepLog.splice(-1, 1, ...(isOnlyAsked ? [] : [unfinished ? `${label} (${unfinished})` : withFault(label, outcomeShown(result))]));
  chatStore.patchMessage(run.sessionId, run.replyId, { executedActions: [...run.stepLog], liveStepStatus: "Thinking" });
  const step: DoneStep = { action, result, urlBefore, urlAfter: dockedBrowserAgent.getState().currentUrl, wasShown };
  if (result.turnsTo) {
    run.task.project = result.turnsTo;
    if (action.tool === "open_project") visitProject(run, result.turnsTo);
    else moveChatToProject(run.sessionId, result.turnsTo);
    if (action.tool === "create_coding_project") goOnInCompany();
  }
  if (run.isStopped) return step;

  const isDone = result.outcome === "done";
  if (isDone) run.openRejection = "";
  else if (action.tool === "finish_task") run.openRejection = interpretFinishTaskRejection({ observation: result.text }).honestFailureMessage || run.openRejection;
  if (isPageProgress(step)) run.hasPageProgress = true;
  const recorded = result.turnedDown ? null : recordStep(step);
  if (recorded) run.recordedSteps.push(recorded);
  traceTask(run, `${label}: ${result.text}`);
  if (isDone && botManager.concernsActiveTask(run.request)) await botManager.recordActiveTaskToolStep(action.tool, result.text);
  void projectHub.recordTaskStepCheckpoint({
    projectId: run.task.project?.id, step: label, prompt: hideSpokenSecrets(run.goal), currentUrl: step.urlAfter, sessionId: run.sessionId,
  });
  return step;
}

/** What the model has read at the number of an element. */
function nameShownOf(action: AgentAction): string {
  const number = elementNumberIn(actionText(action, "target"));
  return (action.tool in browserToolFacts && dockedBrowserAgent.lastSnapshotFingerprints.get(number)?.label) || "";
}

/** A step is held back when the studio has turned to another company. What the task has made itself is meant. */
function goOnInCompany(): void {
  dockedBrowserAgent.taskTabs.companyId = dockedBrowserAgent.getWorkspacePartitionForActiveCompany().companyEntityId;
}

/** Null when nothing is left open. Where the model insists on what its steps don't show, the turn ends with its words, and no task is ticked off for them. */
async function refuseToFinish(run: TurnRun, action: AgentAction): Promise<StepResult | null> {
  const end = endOf(run, action);
  const open = await findOpenWork(end);
  if (open) return { outcome: "refused", text: open.text };
  return run.doubt ? { outcome: "refused", text: run.doubt, waitsForOwner: end.told } : null;
}

/** A tool that requests tell of in short says what it takes when it gets nothing. That is no failure, nor news for the owner. */
function asksHow(action: AgentAction, { outcome }: StepResult): boolean {
  const facts = factsOfTool(action.tool);
  return outcome === "failed" && facts !== undefined && "inShort" in facts && Object.keys(action).length === 1;
}


/** Whoever goes on with the task has to know whether a step that was cut short has gone out. */
function howFar({ task }: TurnRun): string {
  const { isAsked, hasSent } = stepSoFar(task);
  if (isAsked) return waitedForYes;
  return { no: "stopped", perhaps: "stopped, but it may have gone out: look first", yes: "sent, then stopped" }[hasSent];
}

function withFault(label: string, outcome: StepOutcome): string {
  return outcome === "done" ? label : `${label} (${outcome === "refused" ? "held back" : outcome})`;
}

/** With its summary or its question, the model hands the turn back to the owner. */
function closingOf({ action, result }: DoneStep): TurnEnding | undefined {
  if (result.waitsForOwner) return { text: result.waitsForOwner, isUnfinished: true };
  if (action.tool === "ask_user") {
    const text = questionIn(action);
    return text ? { text, isUnfinished: true } : undefined;
  }
  if (action.tool !== "finish_task" || result.outcome !== "done") return undefined;
  return { text: joinTexts(lastWordsIn(action), result.reason ? `⚠️ ${result.reason}` : ""), isTaskFinished: true };
}

function endStuckTurn(reason: string): TurnEnding {
  dockedBrowserAgent.logActivity("loop_halt", reason, { status: "blocked" });
  const text = 'I stopped, because my last steps brought nothing new. Tell me what to try instead, or say "continue".';
  return { text, isUnfinished: true };
}

/** `leftOut` are the first of those that were not run: a form that is saved without them is wrong. */
function observationOf(results: readonly string[], asked: number, leftOut: readonly string[]): string {
  const heading = results.length > 1
    ? `[FAST BATCH EXECUTED — ${results.length} ACTIONS]`
    : "[VIRTUAL SCREEN OBSERVATION]";
  const left = asked - results.length;
  const list = leftOut.length > 0 ? ` Don't save or send a form without what they were to fill in:\n${leftOut.join("\n")}` : "";
  const rest = left > 0 ? `\n\n${left} more ${left === 1 ? "action was" : "actions were"} not run. Look at the results before you go on.${list}` : "";
  return `${heading}\n${results.join("\n\n")}${rest}`;
}
