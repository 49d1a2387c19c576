import { findConversationMatch, hiddenPromptEnding, wordsOf, type ConversationMatch } from "#common/search/conversation-match.ts";
import { plainly } from "#common/text/plainly.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";

/** What the list shows of a chat. */
export interface ChatEntry {
  id: string;
  title: string;
  /** A line under the title. */
  note: string;
  /** What was searched for stands in this message. */
  messageId?: string;
}

interface ChatGroup {
  heading: string;
  chats: ChatEntry[];
}

export const untitled = "Untitled conversation";

/** Without those that were only opened. One that the owner has named stays, and so does each that he is at, or has begun a message in. */
export function withoutUnused(sessions: readonly ListedChat[], inUse: readonly string[]): ListedChat[] {
  // Before the chats are there, only these times tell that one was written in.
  const isWrittenIn = ({ messages, createdAt, updatedAt }: ListedChat) => messages?.length !== 0 || updatedAt > createdAt;
  return sessions.filter((chat) => isWrittenIn(chat) || chat.isUntitled === false || inUse.includes(chat.id));
}

/** The chats by how long ago they were last written in; newest first, as they come. */
export function groupByAge(sessions: readonly ListedChat[], now: number): ChatGroup[] {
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
      return { heading, chats: group.map((session) => entryFor(session)) };
    })
    .filter(({ chats }) => chats.length > 0);
}

/**
 * The chats that have all words of the query, in one message or in their title and names. `archived` says what was
 * found in messages that aren't here.
 */
export function findChats(
  sessions: readonly ListedChat[], query: string, archived: ReadonlyMap<string, ConversationMatch> = new Map(),
): ChatEntry[] {
  const wanted = query.trim().toLowerCase();
  return sessions.flatMap((session) => {
    const match = (session.messages && findMatch(session, wanted)) ?? archived.get(session.id);
    if (match) return { ...entryFor(session, `Match: “${withoutMarks(match.line)}”`), messageId: match.messageId };
    return otherWords(session, wanted) ? [] : entryFor(session);
  });
}

/** A row of a table is told by its cells. */
function withoutMarks(line: string): string {
  return line.replace(/\*\*|`+|~~/g, "").replace(/(?:\s*\|[\s|:-]*)+/g, " · ").replace(/^[\s·-]+|[\s·]+$/g, "");
}

/** "acme invoice" may mean the company and what was said there: gives back what its title and names don't have. */
export function otherWords({ title, companyName = "", projectName = "" }: ListedChat, query: string): string {
  const names = plainly([title || untitled, companyName, projectName].join(" "));
  return wordsOf(query).filter((word) => !names.includes(plainly(word))).join(" ");
}

const entries = new WeakMap<ListedChat, ChatEntry>();

/** The same as long as the chat is, for the list to draw only what has changed. */
function entryFor(session: ListedChat, match?: string): ChatEntry {
  const known = match === undefined && entries.get(session);
  if (known) return known;
  const entry = { id: session.id, title: titleOf(session), note: match ?? companyOf(session) };
  if (match === undefined) entries.set(session, entry);
  return entry;
}

function companyOf({ companyName, projectName }: ListedChat): string {
  return companyName || projectName || "";
}

/** A chat that nobody has named yet repeats its company in its title, and the list names that beside it. */
export function titleOf(session: ListedChat): string {
  return session.title.trim().replace(` (${companyOf(session)})`, "") || untitled;
}

/** While a reply streams in, the list is drawn many times a second; only the chat that changed is searched again. */
const lastFinds = new WeakMap<ListedChat, { query: string; match: ConversationMatch | null }>();

function findMatch(session: ListedChat, query: string): ConversationMatch | null {
  const last = lastFinds.get(session);
  if (last?.query === query) return last.match;
  const newestFirst = (session.messages ?? []).filter(({ id }) => !id.endsWith(hiddenPromptEnding)).toReversed();
  const match = findConversationMatch(newestFirst, query) ?? findConversationMatch(newestFirst, otherWords(session, query));
  lastFinds.set(session, { query, match });
  return match;
}
