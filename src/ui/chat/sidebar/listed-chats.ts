import type { ChatSession } from "#conversation/session/chat-types.ts";
import { findConversationMatch, wordsOf } from "./match-snippet.ts";

/** What the list shows of a chat. */
export interface ListedChat {
  id: string;
  title: string;
  /** A line under the title. */
  note: string;
  /** What was searched for stands in this message. */
  messageId?: string;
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

/** The chats that have all words of the query, in one message or in their title and names. */
export function findChats(sessions: readonly ChatSession[], query: string): ListedChat[] {
  const wanted = query.trim().toLowerCase();
  return sessions.map((session) => findChat(session, wanted)).filter((chat) => chat !== null);
}

function listed({ id, title, companyName, projectName }: ChatSession, note = companyName || projectName || ""): ListedChat {
  return { id, title: title.trim() || untitled, note };
}

/** While a reply streams in, the list is drawn many times a second; only the chat that changed is searched again. */
const lastFinds = new WeakMap<ChatSession, { query: string; found: ListedChat | null }>();

function findChat(session: ChatSession, query: string): ListedChat | null {
  const last = lastFinds.get(session);
  if (last?.query === query) return last.found;
  const found = searchChat(session, query);
  lastFinds.set(session, { query, found });
  return found;
}

function searchChat(session: ChatSession, query: string): ListedChat | null {
  const { title, companyName = "", projectName = "" } = session;
  const names = [title || untitled, companyName, projectName].join(" ").toLowerCase();
  // "acme invoice" may mean the company and what was said there.
  const others = wordsOf(query).filter((word) => !names.includes(word));
  const match = findConversationMatch(session, query) ?? findConversationMatch(session, others.join(" "));
  if (match) return { ...listed(session, `Match: “${match.line.replace(/\*\*|`+|~~/g, "")}”`), messageId: match.messageId };
  return others.length === 0 ? listed(session) : null;
}
