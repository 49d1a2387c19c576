import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { stepLabel } from "../step-label.ts";
import type { TurnRun } from "../turn-run.ts";
import { isPageProgress, recordStep, type DoneStep } from "../workflow-recorder.ts";
import type { TurnEnding } from "./finish-turn.ts";
import { traceTask } from "./task-trace.ts";

/** A model that writes more at once has not looked at what it did. */
const longestBatch = 12;

/** The owner may take his time with an approval, or with a page he has taken over. */
const ownersTimeMs = 600_000;

const longTools = new Set([
  "run_build", "run_command", "start_dev_server", "clone_repository", "create_bot_voice", "create_bot_face",
]);
const longToolMs = 240_000;

export interface BatchResult {
  /** What the model reads next. */
  observation: string;
  /** One of the actions ended the turn. */
  closing: TurnEnding | undefined;
}

/** Runs the actions of one reply, one after the other, until one fails or ends the turn. */
export async function runActions(run: TurnRun, actions: readonly AgentAction[]): Promise<BatchResult> {
  const results: string[] = [];
  let closing: TurnEnding | undefined;
  for (const action of actions.slice(0, longestBatch)) {
    const result = await runAction(run, action);
    if (run.isStopped) break;
    results.push(`${stepLabel(action)}\n${result}`);
    closing = closingOf(action, result);
    if (closing || hasFailed(result)) break;
  }
  return { observation: observationOf(results, actions.length), closing };
}

async function runAction(run: TurnRun, action: AgentAction): Promise<string> {
  const label = stepLabel(action);
  run.stepLog.push(label);
  chatStore.patchMessage(run.sessionId, run.replyId, {
    executedActions: [...run.stepLog],
    liveStepStatus: `Step ${run.step}: ${label}`,
  });
  const urlBefore = dockedBrowserAgent.getState().currentUrl;
  const timeoutMs = timeFor(action);
  const result = await dockedBrowserAgent.executeAction(action, { signal: run.signal, ...(timeoutMs && { timeoutMs }) });
  if (run.isStopped) return result;

  const step: DoneStep = { action, result, urlBefore, urlAfter: dockedBrowserAgent.getState().currentUrl };
  if (isPageProgress(step)) run.hasPageProgress = true;
  const recorded = recordStep(step);
  if (recorded) run.recordedSteps.push(recorded);
  traceTask(run, `${label}: ${result}`);
  if (!hasFailed(result) && botManager.concernsActiveTask(run.prompt)) {
    await botManager.recordActiveTaskToolStep(action.tool, result);
  }
  void projectHub.recordTaskStepCheckpoint({
    step: label, prompt: run.prompt, currentUrl: step.urlAfter, sessionId: run.sessionId,
  });
  return result;
}

function timeFor({ tool }: AgentAction): number | undefined {
  const { safeMode, controlMode } = dockedBrowserAgent.getState();
  if (safeMode || controlMode === "user") return ownersTimeMs;
  return longTools.has(tool) ? longToolMs : undefined;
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

function hasFailed(result: string): boolean {
  return /^(?:\[?(?:❌|🛑|🚫|⚠️|⛔)|Action error|User denied|Unknown browser tool)/u.test(result.trimStart());
}

function observationOf(results: readonly string[], asked: number): string {
  const heading = results.length > 1
    ? `[FAST BATCH EXECUTED — ${results.length} ACTIONS]`
    : "[VIRTUAL SCREEN OBSERVATION]";
  const left = asked - results.length;
  const rest = left > 0 ? `\n\n${left} more ${left === 1 ? "action was" : "actions were"} not run. Look at the results before you go on.` : "";
  return `${heading}\n${results.join("\n\n")}${rest}`;
}
