import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { projectOfChat } from "./project-of-chat.ts";

/** The project that the owner means by what he does now: while a task runs, the studio may still be with another one. */
export function projectOnScreen(): ProjectRecord | null {
  const { busySessionId, activeSessionId } = chatStore.getState();
  const chat = busySessionId === null ? undefined : findSession(activeSessionId);
  return chat ? (projectOfChat(chat, projectHub.getState().projects) ?? null) : projectHub.getActiveProject();
}
