import { chatsAreThere, chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { renameChatSession } from "./manage-chats.ts";
import { startNewChatSession } from "./start-new-chat-session.ts";
import { openProjectChat } from "./switch-active-workspace.ts";

/** Goes on with one of a project's threads, named by its id or category, in the chat that belongs to it. Any other name begins one. */
export async function openProjectThread(project: ProjectRecord, key: string): Promise<void> {
  await chatsAreThere();
  const { threadId, category, title } = await projectHub.selectOrCreateProjectSubThread(project.id, key);
  const threads = projectHub.findProject(project.id)?.workspaceState.threads ?? [];
  const linked = findSession(threads.find(({ id }) => id === threadId)?.sessionId ?? "");
  const soFar = category === "architecture" ? mainChat(project, threads.map(({ sessionId }) => sessionId)) : undefined;
  const chat = linked ?? soFar ?? newChat(project, title);
  if (!linked) await projectHub.linkSessionToThread(project.id, threadId, chat.id);
  await openProjectChat(project, chat.id);
}

/** What the owner has talked of with the project so far is its main thread. */
function mainChat({ id: projectId }: ProjectRecord, taken: readonly string[]): { id: string } | undefined {
  return chatStore.getState().sessions.find((session) => session.projectId === projectId && !taken.includes(session.id));
}

function newChat(project: ProjectRecord, title: string): { id: string } {
  const chat = startNewChatSession(undefined, project);
  renameChatSession(chat.id, title);
  return chat;
}
