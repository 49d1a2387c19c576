import { chatStore } from "#conversation/session/chat-store.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { openChatWithoutProject, openProjectChat, switchActiveWorkspace } from "#turn/sessions/switch-active-workspace.ts";
import { frameLayout } from "./frame-layout.ts";

/** Opens the project's chat, and has the studio work for it; null for what belongs to no project. */
export function chooseProject(project: ProjectRecord | null): void {
  frameLayout.uncoverChat();
  if (!project) return openChatWithoutProject();
  // The running task needs its own company's accounts and folder to the end.
  const isTaskRunning = chatStore.getState().busySessionId !== null;
  void (isTaskRunning ? openProjectChat(project) : switchActiveWorkspace({ projectId: project.id }));
}
