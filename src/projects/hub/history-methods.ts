/*
 * Searches chat messages and the plans of the projects for one query. The request is first turned
 * into a plain query, a span of time and a project id, which decide the chats that are looked
 * through. Messages held by this window are joined with those from the shell's archive, and then
 * one search serves both messages and plans: literal hits first, related texts after them. Chats
 * that the query means by title or project count as hits with all their messages. Nothing is
 * written to the store.
 */
import { projectsMeant } from "#common/projects/projects-meant.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { daysMeantIn, type Span } from "#common/search/days-meant.ts";
import { findPlace } from "#common/search/find-place.ts";
import { rankMessages, type RankableMessage } from "#common/search/rank-messages.ts";
import { wordBeginnings } from "#common/search/search-terms.ts";
import { charactersBetween, firstCharacters } from "#common/text/first-characters.ts";
import { nameToken } from "#common/text/name-token.ts";
import { oneLine } from "#common/text/one-line.ts";
import { plainly } from "#common/text/plainly.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { excerpt } from "#common/text/shorten.ts";
import { chatStore, messagesHere } from "#conversation/session/chat-store.ts";
import type { ChatMessage, ListedChat } from "#conversation/session/chat-types.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { chatsOfProject } from "../chats/project-of-chat.ts";
import { companyNameOf, nameWithCompany } from "./project-records.ts";
import type { ProjectStore } from "./project-store.ts";

export interface HistoryRequest {
  query?: string;
  /** Days such as "2026-12-24"; the last one counts whole. */
  dateFrom?: string;
  dateTo?: string;
  /** All chats when left out. */
  sessions?: readonly ListedChat[];
  /**
   * An id or a name; idOfProject makes an id of it where it can.
   */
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

const mostChatMatches = 40;
const mostProjectMatches = 15;
const mostRelated = 8;
/** Of these, the ranking takes the related ones. */
const mostCandidates = 200;
const mostWords = 8;
const excerptAfter = 115;
const ownTags = /<\/?vyra_[^>]*>/gi;

export function makeHistoryMethods(store: ProjectStore) {
  return {
    /** Finds what was said in the chats, newest first, and what the plans of the projects hold. */
    async searchHistory(request: HistoryRequest): Promise<{ chatMatches: ChatMatch[]; projectMatches: ProjectMatch[] }> {
      const asWritten = (request.query ?? "").trim().toLowerCase();
      const query = plainly(asWritten);
      const from = daysNamed(request.dateFrom)?.from ?? 0;
      // A span ends where the next day begins, and the comparison below includes its limit. For 21
      // December the end is midnight of the 22nd, so one millisecond less keeps a message from
      // exactly then out.
      const to = (daysNamed(request.dateTo)?.to ?? Number.MAX_SAFE_INTEGER) - 1;
      const projectId = idOfProject(request.projectId, store);
      // Chats without a project stay in even when one is named, as nothing says that they are
      // about another.
      const sessions = (request.sessions ?? chatStore.getState().sessions)
        .filter((session) => !projectId || !session.projectId || session.projectId === projectId);
      const meant = chatsMeant(query, sessions, store);
      const here = sessions.flatMap((session) => messagesHere(session).map((message) => [message, session] as const));
      const known = new Set(here.map(keyOf));
      const archived = await findInArchive(asWritten, { from, to }, sessions, meant);
      // Where the archive and this window both have a message, the window's copy is kept. The
      // message object itself is the key, so the chat can be looked up again after the search.
      const sessionOf = new Map([...archived.filter((found) => !known.has(keyOf(found))), ...here]);
      const messages = [...sessionOf.keys()].filter(({ timestamp, content }) => timestamp >= from && timestamp <= to && textOf(content));
      const isHit = (message: ChatMessage) => meant.has(sessionOf.get(message)?.id ?? "") || plainly(textOf(message.content)).includes(query);
      const chatMatches = searchTexts(messages, query, isHit).flatMap((message) => matchOf(message, sessionOf.get(message), query));

      // Secrets are hidden before the search, so hits and excerpts both come from the text that
      // hideSecrets gives back.
      const plans = store.getState().projects.flatMap((project) =>
        [
          [project.masterPlanFile, project.masterPlanExcerpt],
          [project.architecturePlanFile, project.architecturePlanExcerpt],
          [project.truthPlanFile, project.truthPlanExcerpt],
          ["STATE.md", project.stateMarkdown],
        ].map(([file = "", content = ""]) => ({ role: "", timestamp: 0, projectName: nameWithCompany(project), file, content: query ? hideSecrets(file, content) : "" })));
      const planMatches = query ? searchTexts(plans, query, ({ content }) => plainly(content).includes(query)) : [];
      // Hits stand before related texts, so 40 hits leave no room for related ones.
      return {
        chatMatches: chatMatches.slice(0, mostChatMatches),
        projectMatches: planMatches.slice(0, mostProjectMatches).map(({ projectName, file, content }) => {
          const { from: start, to: end } = findPlace(content, query) ?? { from: 0, to: 0 };
          return { projectName, file, excerpt: oneLine(charactersBetween(content, Math.max(0, start - 60), end + 120)) };
        }),
      };
    },
  };
}

/** Models give its name as well, or "none". */
function idOfProject(named = "", store: ProjectStore): string {
  // A known id is given back as it is, and a name that means exactly one project becomes its id. A
  // name that fits several or none stays as it stands, so that chats of other projects drop out,
  // unless it says nothing: then there is no limit.
  const [only, ...others] = store.find(named) ? [] : projectsMeant(store.getState().projects, named);
  return only && others.length === 0 ? only.id : saysNothing(named) ? "" : named;
}

type SaidIn = readonly [ChatMessage, ListedChat];

function keyOf([message, chat]: SaidIn): string {
  return `${chat.id} ${message.id}`;
}

/** All that was said in them is wanted: "Tea Shop" is their title, or the project that they are about and that nobody names there. */
function chatsMeant(query: string, chats: readonly ListedChat[], store: ProjectStore): ReadonlySet<string> {
  // Each title contains the empty string, so without this an empty query would mean all chats.
  if (!query) return new Set();
  const name = nameToken(query);
  const { projects } = store.getState();
  const named = projects.filter((project) => name && [project.name, companyNameOf(project)].some((known) => nameToken(known) === name));
  const meant = [...chats.filter(({ title }) => plainly(title).includes(query)), ...named.flatMap(({ id }) => chatsOfProject(id, projects, chats))];
  return new Set(meant.map(({ id }) => id));
}

/** This window has the messages of few chats, and of long ones only the end. */
async function findInArchive(query: string, days: { from: number; to: number }, chats: readonly ListedChat[], meant: ReadonlySet<string>): Promise<SaidIn[]> {
  const search = getShellBridge()?.chatArchiveFindMessages;
  if (!search || chats.length === 0) return [];
  const byId = new Map(chats.map((chat) => [chat.id, chat]));
  const beginnings = wordBeginnings(query).slice(0, mostWords);
  // Three searches run side by side: the query as written, everything in the chats that are meant,
  // and the beginnings of its words. The last one may bring 200, because the ranking still picks
  // from them; it is left out when the beginnings come to the query itself.
  const found = await Promise.all([
    search({ ...days, texts: query ? [query] : [], chatIds: [...byId.keys()], limit: mostChatMatches }),
    meant.size > 0 ? search({ ...days, texts: [], chatIds: [...meant], limit: mostChatMatches }) : [],
    beginnings.length > 0 && beginnings.join("") !== query ? search({ ...days, texts: beginnings, chatIds: [...byId.keys()], limit: mostCandidates }) : [],
  ]);
  const messages = found.flat().flatMap(({ chatId, message }): SaidIn[] => {
    const chat = byId.get(chatId);
    return chat ? [[message as unknown as ChatMessage, chat]] : [];
  });
  // More than one of the searches can find the same message; the key of chat and message leaves
  // one of them.
  return [...new Map(messages.map((said) => [keyOf(said), said])).values()];
}

/**
 * What holds the query as it was written, newest first, and then what its words are about: nobody remembers a sentence to
 * the letter. A single word is enough as it is, unless it stands nowhere: "discounts", where a discount was spoken of.
 */
function searchTexts<Text extends RankableMessage>(texts: readonly Text[], query: string, isHit: (text: Text) => boolean): Text[] {
  const hits = new Set(texts.filter(isHit));
  const others = texts.filter((text) => !hits.has(text));
  // Ranks just what is no hit, so no text is listed twice.
  const related = query.includes(" ") || hits.size === 0 ? rankMessages(others, query, { limit: mostRelated }) : [];
  return [...[...hits].toSorted((one, other) => other.timestamp - one.timestamp), ...related.map(({ message }) => message)];
}

function textOf(content: string): string {
  // A space takes the place of a tag, so that the words on both sides of it don't run together.
  return oneLine(content.replace(ownTags, " "));
}

function matchOf({ id, role, content, timestamp }: ChatMessage, session: ListedChat | undefined, query: string): ChatMatch[] {
  if (!session) return [];
  const text = textOf(content);
  // There is no place when the query is empty, or when the chat's title made the message a hit.
  // The snippet is then the beginning of the text.
  const place = query && findPlace(text, query);
  return [{
    sessionId: session.id, sessionTitle: session.title, projectId: session.projectId, messageId: id, role, timestamp,
    snippet: place ? excerpt(text, place.from - 65, place.to + excerptAfter, "...") : firstCharacters(text, 220),
  }];
}

/** "2026-12-05", "yesterday" or "last week"; undefined for what is no date. */
function daysNamed(date = ""): Span | undefined {
  // Of several spans in the words, the first one counts. Date.parse gets what daysMeantIn finds no
  // days in.
  return daysMeantIn(date).spans[0] ?? dayAt(Date.parse(date));
}

/** A day may have 25 hours. */
function dayAt(from: number): Span | undefined {
  return Number.isNaN(from) ? undefined : { from, to: new Date(from).setDate(new Date(from).getDate() + 1) };
}
