import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { openChatWithoutProject, switchActiveWorkspace } from "#turn/sessions/switch-active-workspace.ts";
import { frameLayout } from "./frame-layout.ts";

/** Opens the project's chat, and has the studio work for it; null for what belongs to no project. */
export function chooseProject(project: ProjectRecord | null): void {
  frameLayout.uncoverChat();
  if (!project) return openChatWithoutProject();
  void switchActiveWorkspace({ projectId: project.id });
}
