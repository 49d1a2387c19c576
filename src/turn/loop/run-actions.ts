import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { interpretFinishTaskRejection } from "#common/guards/routing/turn-goal.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { moveChatToProject } from "../sessions/follow-chat-project.ts";
import { stepLabel } from "./step-label.ts";
import type { TurnRun } from "../turn-run.ts";
import { isPageProgress, recordStep, type DoneStep } from "./workflow-recorder.ts";
import type { TurnEnding } from "./finish-turn.ts";
import type { LoopWatch } from "./loop-watch.ts";
import { traceTask } from "./task-trace.ts";

/** A model that writes more at once has not looked at what it did. */
const longestBatch = 12;

const longTools = new Set([
  "run_build", "run_command", "run_local_script", "start_dev_server", "clone_repository", "create_bot_voice", "create_bot_face",
]);
const longToolMs = 240_000;

const toolsThatTurnToProject = new Set(["open_project", "create_coding_project"]);

/** What comes next in the batch counted on it. */
const failedScript = /^=== AUTONOMOUS SCRIPT EXECUTION RESULT \(Exit Code: (?!0 )/;

export interface BatchResult {
  /** What the model reads next. */
  observation: string;
  /** One of the actions ended the turn. */
  closing: TurnEnding | undefined;
}

/** Runs the actions of one reply, one after the other, until one fails or ends the turn. */
export async function runActions(run: TurnRun, actions: readonly AgentAction[], watch: LoopWatch): Promise<BatchResult> {
  const results: string[] = [];
  let closing: TurnEnding | undefined;
  let warning = "";
  for (const action of actions.slice(0, longestBatch)) {
    const done = await runAction(run, action);
    if (run.isStopped) break;
    const { result } = done;
    results.push(`${stepLabel(action)}\n${result}`);
    const { level, reason } = await watch.check(done, hasFailed(result));
    warning = escapeOutsideText(reason);
    closing = closingOf(action, result) ?? (level === "halt" ? endStuckTurn(reason) : undefined);
    if (closing || hasFailed(result) || failedScript.test(result)) break;
  }
  return { observation: observationOf(results, actions.length) + (warning && `\n\n[⚠️ SYSTEM]: ${warning}`), closing };
}

async function runAction(run: TurnRun, action: AgentAction): Promise<DoneStep> {
  const label = stepLabel(action);
  run.stepLog.push(label);
  chatStore.patchMessage(run.sessionId, run.replyId, {
    executedActions: [...run.stepLog],
    liveStepStatus: `Step ${run.step}: ${label}`,
  });
  const urlBefore = dockedBrowserAgent.getState().currentUrl;
  const timeoutMs = longTools.has(action.tool) ? longToolMs : undefined;
  const result = await dockedBrowserAgent.executeAction(action, { signal: run.signal, ...(timeoutMs && { timeoutMs }) });
  const fault = faultOf(run, result);
  if (fault) {
    run.stepLog.splice(-1, 1, `${label} (${fault})`);
    chatStore.patchMessage(run.sessionId, run.replyId, { executedActions: [...run.stepLog] });
  }
  const step: DoneStep = { action, result, urlBefore, urlAfter: dockedBrowserAgent.getState().currentUrl };
  const project = toolsThatTurnToProject.has(action.tool) && !fault && projectHub.getActiveProject();
  if (project) moveChatToProject(run.sessionId, project);
  if (run.isStopped) return step;

  const rejection = interpretFinishTaskRejection({ observation: result });
  if (rejection.rejected || !hasFailed(result)) run.openRejection = rejection.honestFailureMessage;
  if (isPageProgress(step)) run.hasPageProgress = true;
  const recorded = recordStep(step);
  if (recorded) run.recordedSteps.push(recorded);
  traceTask(run, `${label}: ${result}`);
  if (!hasFailed(result) && botManager.concernsActiveTask(run.prompt)) {
    await botManager.recordActiveTaskToolStep(action.tool, result);
  }
  void projectHub.recordTaskStepCheckpoint({
    step: label, prompt: hideSpokenSecrets(run.prompt), currentUrl: step.urlAfter, sessionId: run.sessionId,
  });
  return step;
}

/** Why a step isn't to be listed as done. */
function faultOf({ isStopped }: TurnRun, result: string): string {
  if (isStopped) return "stopped";
  if (result.startsWith("User denied")) return "denied";
  return hasFailed(result) ? "failed" : "";
}

/** With its summary or its question, the model hands the turn back to the owner. */
function closingOf(action: AgentAction, result: string): TurnEnding | undefined {
  if (action.tool === "ask_user") {
    const text = actionText(action, "question", "text", "content", "query");
    return text ? { text, isUnfinished: true } : undefined;
  }
  if (action.tool !== "finish_task" || hasFailed(result)) return undefined;
  return { text: actionText(action, "summary", "content", "text", "notes"), isTaskFinished: true };
}

function endStuckTurn(reason: string): TurnEnding {
  dockedBrowserAgent.logActivity("loop_halt", reason, { status: "blocked" });
  const text = 'I stopped, because my last steps brought nothing new. Tell me what to try instead, or say "continue".';
  return { text, isUnfinished: true };
}

function hasFailed(result: string): boolean {
  return /^(?:\[?(?:❌|🛑(?! Stopped managed)|🚫|⚠️|⛔|🔒)|\[🔍 SURGICAL|Action error|User denied|Unknown browser tool|No saved |Unable to execute Vault)/u.test(result.trimStart());
}

function observationOf(results: readonly string[], asked: number): string {
  const heading = results.length > 1
    ? `[FAST BATCH EXECUTED — ${results.length} ACTIONS]`
    : "[VIRTUAL SCREEN OBSERVATION]";
  const left = asked - results.length;
  const rest = left > 0 ? `\n\n${left} more ${left === 1 ? "action was" : "actions were"} not run. Look at the results before you go on.` : "";
  return `${heading}\n${results.join("\n\n")}${rest}`;
}
