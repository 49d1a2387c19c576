/*
 * Picks from the session list those chats that answeredAtHome names, without the one on screen,
 * and reports that one as read.
 */
import { useEffect } from "react";
import { answeredAtHome, noteRead } from "#conversation/session/answered-at-home.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { frameLayout } from "../frame/frame-layout.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";

/** The chats in which the phone's computer has answered while its owner looked at something else. */
export function useUnreadChats(): readonly ListedChat[] {
  const answered = useServiceState(answeredAtHome);
  const isChatShown = useServiceState(frameLayout, ({ phoneTab }) => phoneTab === "chat");
  const { sessions, activeSessionId } = useServiceState(chatStore);
  const readId = isChatShown ? activeSessionId : "";
  // The answered list is a dependency too, so an answer that arrives in the chat already on show
  // is also noted as read.
  useEffect(() => noteRead(readId), [readId, answered]);
  return sessions.filter(({ id }) => id !== readId && answered.includes(id));
}
