import type { ChatSession } from "#conversation/session/chat-types.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { defaultBotId, newSession } from "./new-session.ts";

/** A project's own chat, made where there is none yet, and the list that it stands in. */
export function ensureProjectChatSession(
  project: ProjectRecord,
  sessions: readonly ChatSession[],
): { session: ChatSession; updatedSessions: readonly ChatSession[] } {
  const existing = sessions.find(({ projectId }) => projectId === project.id);
  if (existing) return { session: existing, updatedSessions: sessions };
  const title = `New Chat (${companyNameOf(project)})`;
  const session = newSession({ title, isUntitled: true, botId: defaultBotId }, project);
  return { session, updatedSessions: [session, ...sessions] };
}
