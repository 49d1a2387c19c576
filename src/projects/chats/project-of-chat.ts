/*
 * Assigns chats to projects by comparing the marks both carry, and lists a project's chats by
 * asking that for each chat. Nothing is stored, so a changed name or link counts at the next call.
 */
import type { ChatSession, ListedChat } from "#conversation/session/chat-types.ts";
import { isSameName } from "../hub/project-names.ts";
import { companyNameOf, type ProjectRecord } from "../hub/project-records.ts";

type ProjectMarks = Pick<ProjectRecord, "id" | "name" | "companyName" | "sessionIds">;

/** By the surest mark that any project has: a company may have several projects. */
export function projectOfChat<Project extends ProjectMarks>(
  { id, projectId, projectName, companyName }: Pick<ChatSession, "id" | "projectId" | "projectName" | "companyName">,
  projects: readonly Project[],
): Project | undefined {
  // Each search goes through all projects before a weaker mark is tried, and the first match wins.
  // A chat with only the company "Acme" gets the first Acme project.
  return (
    projects.find((project) => project.id === projectId) ??
    projects.find((project) => project.sessionIds.includes(id)) ??
    // Two companies may have a "Website" each.
    projects.find((project) => isSameName(projectName, project.name) && (!companyName || isSameName(companyName, companyNameOf(project)))) ??
    projects.find((project) => isSameName(companyName, companyNameOf(project)))
  );
}

/**
 * Without a projectId, this gives the chats that belong to no project.
 */
export function chatsOfProject(projectId: string | undefined, projects: readonly ProjectMarks[], chats: readonly ListedChat[]): ListedChat[] {
  return chats.filter((chat) => projectOfChat(chat, projects)?.id === projectId);
}
