import { createId } from "#common/ids.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { loadSettings } from "#settings/settings-store.ts";

/** A project's own chat, made where there is none yet, and the list that it stands in. */
export function ensureProjectChatSession(
  project: ProjectRecord,
  sessions: readonly ChatSession[],
): { session: ChatSession; updatedSessions: readonly ChatSession[] } {
  const existing = sessions.find(({ projectId }) => projectId === project.id);
  if (existing) return { session: existing, updatedSessions: sessions };
  const { activeProvider, activeModel } = loadSettings();
  const now = Date.now();
  const companyName = project.companyName || project.name;
  const session: ChatSession = {
    id: createId("session"),
    title: `New Chat (${companyName})`,
    isUntitled: true,
    botId: "vyra_cofounder",
    projectId: project.id,
    projectName: project.name,
    projectPath: project.path,
    companyName,
    createdAt: now,
    updatedAt: now,
    messages: [],
    provider: activeProvider,
    model: activeModel,
  };
  return { session, updatedSessions: [session, ...sessions] };
}
