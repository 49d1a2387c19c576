import { hiddenPromptEnding } from "#common/search/conversation-match.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { ownersWordsOf } from "#conversation/session/owners-words.ts";
import { notePastesHere } from "#conversation/session/pastes-here.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** So soon, the same words count as the second click on one button, and are sent nowhere. */
const sameClickMs = 1000;
let sentAgainAt = -Infinity;

export interface ReplyRetry {
  label: string;
  start: () => Promise<void>;
}

/** How the owner gets the rest of a reply that failed; null once the chat has gone on. */
export function useReplyRetry({ id, content, executedActions = [] }: ChatMessage): ReplyRetry | null {
  const prompt = useServiceState(chatStore, ({ sessions }) => {
    const messages = sessions.find((session) => session.messages?.at(-1)?.id === id)?.messages;
    return messages?.findLast(({ role }) => role === "user");
  });
  if (!prompt) return null;
  // What was done in the browser must not be done twice.
  if (content || executedActions.length > 0) return { label: "Continue", start: () => sendChatMessage("continue") };
  return { label: "Try again", start: () => sendAgain(prompt, id) };
}

/** In the place of what has failed: else the chat would hold the question as often as he has tried. */
async function sendAgain(prompt: ChatMessage, failedId: string): Promise<void> {
  if (performance.now() - sentAgainAt < sameClickMs) return;
  const { id, content, pasted, isPastedWhole, attachments, displayLabel, backgroundSteps, hasTyped } = prompt;
  const ownersWords = ownersWordsOf(prompt);
  // The window may have been loaded anew since.
  if (isPastedWhole) notePastesHere([ownersWords]);
  const chat = chatStore.getState().sessions.find(({ messages }) => messages?.at(-1)?.id === failedId);
  if (chat) chatStore.updateMessages(chat.id, (messages) => messages.filter((message) => message.id !== id && message.id !== failedId));
  const sending = sendChatMessage(content, attachments, {
    ownersWords,
    pasted,
    hasTyped,
    hiddenSystemTrigger: !ownersWords || id.endsWith(hiddenPromptEnding),
    ...(displayLabel && { compactDisplayLabel: displayLabel }),
    ...(backgroundSteps && { backgroundSteps }),
  });
  sentAgainAt = performance.now();
  await sending;
}
