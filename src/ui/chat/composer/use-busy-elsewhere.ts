import { chatStore } from "#conversation/session/chat-store.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** The title of the chat that is being worked in, unless it is the one on screen. */
export function useBusyElsewhere(): string | undefined {
  return useServiceState(chatStore, ({ sessions, activeSessionId, busySessionId }) =>
    busySessionId === activeSessionId ? undefined : sessions.find(({ id }) => id === busySessionId)?.title);
}
