import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { chooseSession } from "./choose-session.ts";
import { findProjectChat } from "./ensure-project-chat-session.ts";

/** The chat on screen where it is about the project in this folder, else the project's own. */
export function chatForFolder(folder: string | undefined): string {
  const project = projectInFolder(folder);
  const shown = findSession(chatStore.getState().activeSessionId);
  const isShown = !project || (shown && projectOfChat(shown, projectHub.getState().projects)?.id === project.id);
  return isShown ? chooseSession({ sessionId: shown?.id }).id : findProjectChat(project).id;
}
