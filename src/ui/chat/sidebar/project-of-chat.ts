/*
 * Finds the project a chat belongs to, by id, by the project's own list of sessions, or by project
 * or company name.
 */
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { isSameName } from "#projects/hub/project-names.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";

type ProjectMarks = Pick<ProjectRecord, "id" | "name" | "companyName" | "sessionIds">;

export function projectOfChat<Project extends ProjectMarks>(
  { id, projectId, projectName, companyName }: Pick<ChatSession, "id" | "projectId" | "projectName" | "companyName">,
  projects: readonly Project[],
): Project | undefined {
  // The first project that passes one of the tests wins, so an earlier one that shares only the
  // company name beats a later one with the exact id.
  return projects.find(
    (project) =>
      project.id === projectId ||
      project.sessionIds.includes(id) ||
      isSameName(projectName, project.name) ||
      isSameName(companyName, companyNameOf(project)),
  );
}
