import { z } from "zod";
import { readableField, readableNumber, readableText } from "#common/readable.ts";
import { nameToken } from "#common/text/name-token.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { isSameName } from "#projects/hub/project-names.ts";

/** What tells whose a project's chats, plans and records are. Its files stay where they are. */
export const savedProjectSchema = z.object({
  id: z.string().min(1),
  name: z.string().min(1),
  companyName: readableField(z.string()),
  worksFor: readableField(z.object({ companyEntityId: z.string(), companyName: z.string() })),
  status: readableText,
  createdAt: readableNumber,
});
export type SavedProject = z.infer<typeof savedProjectSchema>;

export function readOwnersProjects(): SavedProject[] {
  return projectHub.getState().projects.filter(({ name }) => name !== "").map((project) => savedProjectSchema.parse(project));
}

/** Each computer may have made a project of that name for itself, and the owner has named the company on one of them only. */
export function missingProjects(projects: readonly SavedProject[]): SavedProject[] {
  const here = projectHub.getState().projects;
  return projects.filter(({ id, name, companyName }) => !here.some((project) => project.id === id
    || (nameToken(project.name) === nameToken(name) && (!companyName || !project.companyName || isSameName(companyName, project.companyName)))));
}
