import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { readApprovalAnswer } from "#common/guards/approvals/approval-answer.ts";
import { isStopCommand } from "#common/prompts/stop-command.ts";
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import { onBroadcast, type BroadcastMessage } from "#platform/windows/broadcast.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { getRunningTurn } from "../turn-slot.ts";

type Question = Extract<BroadcastMessage<"daravor_approval">, { type: "asked" }>;

/** What windows ask the owner, with the time, by its id. */
const asked = new Map<string, Question & { at: number }>();

/** Gives back what ends it. */
export function followQuestionsElsewhere(): () => void {
  return onBroadcast("daravor_approval", (message) => {
    if (message.type === "over") asked.delete(message.id);
    if (message.type === "asked" && !asked.has(message.id)) asked.set(message.id, { ...message, at: Date.now() });
  });
}

/**
 * Each window asks aloud, but only one hears the owner: the chat of the question that he has heard last, where his words would answer that
 * and it isn't this window's. Each question is told once, as its window may have crashed.
 */
export function takeChatOfQuestionElsewhere(text: string): string | undefined {
  const { voiceEnabled, autoSpeak } = loadSettings();
  if (!voiceEnabled || !autoSpeak || isStopCommand(text)) return undefined;
  const { activeSessionId } = chatStore.getState();
  const saidHere = messagesIn(activeSessionId).findLast(({ role }) => role === "assistant")?.timestamp ?? 0;
  const heardHere = Math.max(saidHere, dockedBrowserAgent.getState().pendingApproval?.shownAt ?? 0);
  const question = [...asked.values()].findLast(({ sessionId, at, text: step, card }) =>
    at > heardHere && sessionId !== activeSessionId && sessionId !== getRunningTurn()?.sessionId && readApprovalAnswer(text, step, card?.headline) !== null);
  if (question) asked.delete(question.id);
  return question?.sessionId;
}
