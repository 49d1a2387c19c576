import type { ChatSession } from "#conversation/session/chat-types.ts";
import { buildConversationMatchSnippet } from "./match-snippet.ts";

/** What the list shows of a chat. */
export interface ListedChat {
  id: string;
  title: string;
  /** A line under the title. */
  note: string;
}

interface ChatGroup {
  heading: string;
  chats: ListedChat[];
}

export const untitled = "Untitled conversation";

/** The chats by how long ago they were last written in; newest first, as they come. */
export function groupByAge(sessions: readonly ChatSession[], now: number): ChatGroup[] {
  const today = new Date(now).setHours(0, 0, 0, 0);
  // Noon of the day before, whatever the clocks did in between.
  const daysAgo = (days: number) => new Date(today + 43_200_000 - days * 86_400_000).setHours(0, 0, 0, 0);
  const ages = [
    { heading: "Today", since: today },
    { heading: "Yesterday", since: daysAgo(1) },
    { heading: "Last 7 days", since: daysAgo(7) },
    { heading: "Earlier", since: -Infinity },
  ];
  return ages
    .map(({ heading, since }, index) => {
      const before = ages[index - 1]?.since ?? Infinity;
      const group = sessions.filter(({ updatedAt }) => updatedAt >= since && updatedAt < before);
      return { heading, chats: group.map((session) => listed(session)) };
    })
    .filter(({ chats }) => chats.length > 0);
}

/** The chats that have the query in their title or in what was said. */
export function findChats(sessions: readonly ChatSession[], query: string): ListedChat[] {
  const wanted = query.trim().toLowerCase();
  return sessions.flatMap((session) => {
    const line = matchLine(session, wanted);
    if (line) return [listed(session, `Match: “${line}”`)];
    return (session.title || untitled).toLowerCase().includes(wanted) ? [listed(session)] : [];
  });
}

function listed({ id, title, companyName, projectName }: ChatSession, note = companyName || projectName || ""): ListedChat {
  return { id, title: title.trim() || untitled, note };
}

/** While a reply streams in, the list is drawn many times a second; only the chat that changed is searched again. */
const lastLines = new WeakMap<ChatSession, { query: string; line: string | null }>();

function matchLine(session: ChatSession, query: string): string | null {
  const last = lastLines.get(session);
  if (last?.query === query) return last.line;
  const line = buildConversationMatchSnippet(session, query);
  lastLines.set(session, { query, line });
  return line;
}
