import { oneLine } from "#common/text/one-line.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatMessage, ChatSession } from "#conversation/session/chat-types.ts";
import type { ProjectStore } from "./project-store.ts";

interface HistoryRequest {
  query?: string;
  /** Days such as "2026-12-24"; the last one counts whole. */
  dateFrom?: string;
  dateTo?: string;
  /** All chats when left out. */
  sessions?: readonly ChatSession[];
  projectId?: string;
}

interface ChatMatch {
  sessionId: string;
  sessionTitle: string;
  projectId?: string;
  messageId: string;
  role: ChatMessage["role"];
  snippet: string;
  timestamp: number;
}

interface ProjectMatch {
  projectName: string;
  file: string;
  excerpt: string;
}

const dayMs = 86_400_000;
const mostChatMatches = 40;
const mostProjectMatches = 15;
const ownTags = /<\/?vyra_[^>]*>/gi;

export function makeHistoryMethods(store: ProjectStore) {
  return {
    /** Finds what was said in the chats, newest first, and what the plans of the projects hold. */
    searchHistory(request: HistoryRequest): { chatMatches: ChatMatch[]; projectMatches: ProjectMatch[] } {
      const query = (request.query ?? "").trim().toLowerCase();
      const from = startOfDay(request.dateFrom) ?? 0;
      const lastDay = startOfDay(request.dateTo);
      const to = lastDay === undefined ? Number.MAX_SAFE_INTEGER : lastDay + dayMs - 1;
      const { projectId } = request;
      const sessions = (request.sessions ?? chatStore.getState().sessions)
        .filter((session) => !projectId || !session.projectId || session.projectId === projectId);

      const chatMatches = sessions.flatMap((session) => session.messages
        .filter(({ timestamp }) => timestamp >= from && timestamp <= to)
        .flatMap((message) => matchOf(session, message, query)));
      const projectMatches = query
        ? store.getState().projects.flatMap((project) =>
            [
              [project.masterPlanFile, project.masterPlanExcerpt],
              [project.architecturePlanFile, project.architecturePlanExcerpt],
              [project.truthPlanFile, project.truthPlanExcerpt],
              ["STATE.md", project.stateMarkdown],
            ].flatMap(([file = "", text = ""]) => {
              const at = text.toLowerCase().indexOf(query);
              const excerpt = oneLine(text.slice(Math.max(0, at - 60), at + query.length + 120));
              return at < 0 ? [] : [{ projectName: project.name, file, excerpt }];
            }))
        : [];
      return {
        chatMatches: chatMatches.toSorted((one, other) => other.timestamp - one.timestamp).slice(0, mostChatMatches),
        projectMatches: projectMatches.slice(0, mostProjectMatches),
      };
    },
  };
}

function matchOf(session: ChatSession, { id, role, content, timestamp }: ChatMessage, query: string): ChatMatch[] {
  const text = oneLine(content.replace(ownTags, " "));
  const at = text.toLowerCase().indexOf(query);
  if (!text || (at < 0 && !session.title.toLowerCase().includes(query))) return [];
  return [{
    sessionId: session.id, sessionTitle: session.title, projectId: session.projectId, messageId: id, role, timestamp,
    snippet: query && at >= 0 ? around(text, at, at + query.length) : text.slice(0, 220),
  }];
}

function around(text: string, from: number, to: number): string {
  const [start, end] = [Math.max(0, from - 65), Math.min(text.length, to + 115)];
  return `${start > 0 ? "..." : ""}${text.slice(start, end)}${end < text.length ? "..." : ""}`;
}

/** Undefined for what is no date. */
function startOfDay(date = ""): number | undefined {
  // A day alone would be read as one in Greenwich.
  const time = Date.parse(/^\d{4}-\d\d-\d\d$/.test(date.trim()) ? `${date.trim()}T00:00` : date);
  return Number.isNaN(time) ? undefined : time;
}
