import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectOfChat } from "./project-of-chat.ts";

/** Opens a chat, and turns the studio to the project that it belongs to. */
export function chooseConversation(sessionId: string): void {
  chatStore.setActiveSession(sessionId);
  const session = findSession(sessionId);
  const project = session && projectOfChat(session, projectHub.getState().projects);
  if (project) void projectHub.selectProject(project.id);
}
