/*
 * Builds chat records but stores none; putting them in the list is left to the caller. The project
 * marks are made apart, so that new chats and chats moved later carry the same fields.
 */
import { createId } from "#common/ids.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { loadSettings } from "#settings/settings-store.ts";

export const defaultBotId = "vyra_cofounder";

/** An empty chat that stands in no list yet. */
export function newSession(
  details: Pick<ChatSession, "title" | "botId"> & Partial<ChatSession>,
  project: ProjectRecord | null = null,
): ChatSession {
  const { activeProvider, activeModel } = loadSettings();
  const now = Date.now();
  // `details` is spread last, so a caller's own id, messages or project fields win over these
  // defaults.
  return {
    id: createId("session"),
    createdAt: now,
    updatedAt: now,
    messages: [],
    provider: activeProvider,
    model: activeModel,
    ...(project && marksOfProject(project)),
    ...details,
  };
}

/** By these a chat belongs to a project. */
export function marksOfProject(project: ProjectRecord) {
  return { projectId: project.id, projectName: project.name, projectPath: project.path, companyName: companyNameOf(project) };
}
