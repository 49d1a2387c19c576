import { normalizeWorkspaceId } from "#common/connectors/credential-id.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { projectHub } from "#projects/hub/project-hub.ts";

/** The workspace that is meant where none is named: the task's project, else the active one, or "default" without one. */
export function activeWorkspaceId(): string {
  const task = getTaskAtWork();
  return workspaceOf(task ? task.project : projectHub.getActiveProject());
}

/** The one that the owner's screens are about. A task may be at work for another, whose keys his aren't. */
export function workspaceOnScreen(): string {
  return workspaceOf(projectOnScreen());
}

function workspaceOf(project: ProjectRecord | null): string {
  return normalizeWorkspaceId(project?.id ?? "default");
}

/** Those of all projects, and the one of none. */
export function allWorkspaces(): string[] {
  return ["default", ...projectHub.getState().projects.map(({ id }) => normalizeWorkspaceId(id))];
}

/** By its id or its company's name; the active one where no project has it. What belongs to none is no project's. */
export function projectOfWorkspace(workspaceId: string): ProjectRecord | null {
  const wanted = normalizeWorkspaceId(workspaceId);
  const { projects } = projectHub.getState();
  return projects.find(({ id }) => normalizeWorkspaceId(id) === wanted)
    ?? projects.find((project) => normalizeWorkspaceId(companyNameOf(project)) === wanted)
    ?? (wanted === "default" ? null : projectHub.getActiveProject());
}

/** The vault shows entries by company; those of none, always. */
export function companyOfWorkspace(workspaceId: string): string {
  const project = projectOfWorkspace(workspaceId);
  return project ? companyIdentityOf(project).companyDisplayName : "";
}
