import { pause } from "#common/pause.ts";
import { wordsOf, type ConversationMatch } from "#common/search/conversation-match.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable } from "#platform/state/observable.ts";
import { otherWords } from "./chat-entries.ts";

interface ArchiveSearch {
  query: string;
  /** By chat. */
  matches: ReadonlyMap<string, ConversationMatch>;
  isSearching: boolean;
}

/** While the owner types, each letter would begin another search. */
const pauseMs = 120;
/** Each goes through all that was ever said. */
const mostSpreadWords = 6;
const nothing: ArchiveSearch = { query: "", matches: new Map(), isSearching: false };

/** What was said in all chats: this window has the messages of few, and of long ones only the end. */
export const archiveSearch = observable<ArchiveSearch>(nothing);
let done: Promise<void> = Promise.resolve();

/** Ends when all is found, for who presses Enter before that. */
export function searchIsDone(): Promise<void> {
  return done;
}

export function searchArchive(text: string): void {
  const query = text.trim().toLowerCase();
  if (query === archiveSearch.getState().query) return;
  if (!query || !getShellBridge()?.chatArchiveMatchChats) return archiveSearch.update({ ...nothing, query });
  // What was found for fewer letters stays in view meanwhile.
  archiveSearch.update((last) => ({ query, matches: query.startsWith(last.query) ? last.matches : nothing.matches, isSearching: true }));
  done = search(query);
}

async function search(query: string): Promise<void> {
  const isWanted = () => archiveSearch.getState().query === query;
  await pause(pauseMs);
  if (!isWanted()) return done;
  const matches = await findMatches(query).catch((error: unknown) => {
    console.error("[DaraVor Chat] the archive could not be searched", error);
    return nothing.matches;
  });
  if (!isWanted()) return done;
  archiveSearch.update({ query, matches, isSearching: false });
}

async function findMatches(query: string): Promise<ReadonlyMap<string, ConversationMatch>> {
  const find = getShellBridge()?.chatArchiveMatchChats;
  const matches = new Map((await find?.({ query }))?.map(({ chatId, ...match }) => [chatId, match]));
  const namedChats = new Map<string, string[]>();
  for (const chat of chatStore.getState().sessions) {
    if (matches.has(chat.id)) continue;
    const others = otherWords(chat, query);
    if (others && others !== query) namedChats.set(others, [...(namedChats.get(others) ?? []), chat.id]);
  }
  for (const [others, chatIds] of namedChats) {
    for (const { chatId, ...match } of (await find?.({ query: others, chatIds })) ?? []) matches.set(chatId, match);
  }
  return matches.size > 0 ? matches : findSpread(query);
}

/** The chats in which all the words stand, each in another message. */
async function findSpread(query: string): Promise<ReadonlyMap<string, ConversationMatch>> {
  const find = getShellBridge()?.chatArchiveMatchChats;
  const [longest, ...others] = wordsOf(query).toSorted((one, other) => other.length - one.length).slice(0, mostSpreadWords);
  if (!longest || others.length === 0) return nothing.matches;
  let found = (await find?.({ query: longest })) ?? [];
  for (const word of others) {
    if (found.length === 0) break;
    const chatIds = found.map(({ chatId }) => chatId);
    const holding = new Set((await find?.({ query: word, chatIds }))?.map(({ chatId }) => chatId));
    found = found.filter(({ chatId }) => holding.has(chatId));
  }
  return new Map(found.map(({ chatId, ...match }) => [chatId, match]));
}
