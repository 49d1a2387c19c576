import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { sendChatMessage } from "../send-chat-message.ts";

/** Goes on with the pinned task, in the chat that knows of it. */
export function continueActiveTask(): Promise<void> {
  const session = findSession(botManager.getActiveTaskArtifact()?.sessionId ?? "");
  if (session) chatStore.setActiveSession(session.id);
  return sendChatMessage("continue");
}
