import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import { dismissCrashedTask } from "./cut-off-task.ts";
import { takeBackBrowser } from "./stop-all-activity.ts";
import { turnState } from "../turn-state.ts";

/** Goes on with the task that a crash cut off. */
export function resumeCrashedTask(): void {
  const task = turnState.getState().crashRecovery;
  if (!task) return;
  takeBackBrowser();
  dismissCrashedTask();
  if (findSession(task.sessionId)) chatStore.setActiveSession(task.sessionId);
  const { completedSteps, originalPrompt, ownersWords = "", hasTyped, lastActionSummary, currentUrl, bridgeTaskId } = task;
  const request = dockedBrowserAgent.bridgeMessages.find(({ id, status }) => id === bridgeTaskId && status !== "verified");
  // What was seen before counts for no test, and the program still waits for its answer.
  if (request) return void import("../relay/coding-agent-signals.ts").then(({ takeCodingAgentSignal }) => takeCodingAgentSignal(request));
  const next = completedSteps + 1;
  const prompt = [
    `[CRASH RECOVERY — RESUME FROM STEP ${next}]`,
    "Resume our interrupted task right where we left off without repeating completed steps.",
    `- Original Task: "${originalPrompt}"`,
    `- Last Completed Step (${completedSteps}): ${lastActionSummary || "N/A"}`,
    `- Active Browser URL: ${currentUrl || dockedBrowserAgent.getState().currentUrl}`,
    `Call read_page first to inspect the current screen and continue from Step ${next}.`,
  ].join("\n");
  void sendChatMessage(prompt, undefined, { hiddenSystemTrigger: true, resumes: task, ownersWords, hasTyped });
}
