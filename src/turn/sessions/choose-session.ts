import { findSession, chatStore, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { isOtherWindowReplying } from "#conversation/session/chats-at-work.ts";
import type { ChatSession, ListedChat } from "#conversation/session/chat-types.ts";
import type { SendChatOptions } from "../send-chat-options.ts";
import { newSession } from "./new-session.ts";
import { startNewChatSession } from "./start-new-chat-session.ts";

const workerSessionId = "session_live_ide_worker";
const platformPrefix = "session_platform_";

/** The chat that a prompt belongs to. */
export function chooseSession({ sessionId, silentLiveIdeWorker, bridgeTaskId }: SendChatOptions): ListedChat {
  const { sessions } = chatStore.getState();
  const activeId = findSession(sessionId ?? "")?.id ?? getCurrentChatSessionId();
  const isBridgeTask = bridgeTaskId !== undefined;
  // What belongs into a certain chat waits until that is free.
  if (silentLiveIdeWorker || (!sessionId && usesLiveIdeWorker(activeId, isBridgeTask))) return workerSession();
  const ownChat = isBridgeTask && activeId.startsWith(platformPrefix)
    ? sessions.find(({ id }) => !id.startsWith(platformPrefix))
    : findSession(activeId);
  return ownChat ?? startNewChatSession();
}

/** An outside agent's task doesn't write into the chat that the owner is working in. */
export function usesLiveIdeWorker(activeSessionId: string, isBridgeTask: boolean): boolean {
  return isBridgeTask && (chatStore.getState().busySessionId !== null || isOtherWindowReplying(activeSessionId));
}

/** Not among the chats: its messages end with the turn. */
function workerSession(): ChatSession {
  return newSession({ id: workerSessionId, title: "Live IDE Browser Worker", botId: "" });
}
