import type { Database } from "node-sqlite3-wasm";
import type { ChatSearchOperations, FoundMessage } from "#common/operations/chat-archive-operations.ts";
import { findConversationMatch, hiddenPromptEnding, wordsOf, type SearchedMessage } from "#common/search/conversation-match.ts";
import { plainly } from "#common/text/plainly.ts";
import { readJsonRecord } from "./read-json-record.ts";

/** So long a search keeps the host from its other work at a time. */
const longestStretchMs = 15;
const messagesAtOnce = 300;
const inStretch = "number > ? AND number <= ?";
const said = `CASE WHEN json_valid(message) THEN
  json_extract(message, '$.content') || coalesce((SELECT group_concat(' ' || json_extract(value, '$.name'), '') FROM json_each(message, '$.attachments')), '') END`;
const linesSaid = `count_held(${said}, ?)`;
/** Of each chat one message: that with the words as they were typed, else the newest with all of them. */
const newestMatches = `
  WITH stretch AS MATERIALIZED (
    SELECT chat_id, message, position, ${linesSaid} AS lines FROM chat_messages
    WHERE ${inStretch} AND substr(message_id, -${hiddenPromptEnding.length}) <> '${hiddenPromptEnding}'
  )
  SELECT chat_id, message, max(lines * 1000000000000 + position) FROM stretch WHERE lines >= ? GROUP BY chat_id
`;

/** Searches all that was said: the windows have the messages of few chats, and of long ones only the end. */
export function chatSearchFamily(database: Database): () => ChatSearchOperations {
  database.function("count_held", countHeld, { deterministic: true });
  const operations: ChatSearchOperations = {
    async chatArchiveMatchChats({ query, chatIds }) {
      const wanted = plainly(query.trim());
      const words = wordsOf(wanted);
      if (words.length === 0) return [];
      const isMeant = chatIds && new Set(chatIds);
      const found = new Map<string, SearchedMessage[]>();
      for await (const stretch of newestFirst(database)) {
        for (const { chat_id, message } of database.all(newestMatches, [[wanted, ...words].join("\n"), ...stretch, words.length])) {
          const [chatId, match] = [String(chat_id), readJsonRecord(message) as SearchedMessage | null];
          if (match && (!isMeant || isMeant.has(chatId))) found.set(chatId, [...(found.get(chatId) ?? []), match]);
        }
      }
      return [...found].flatMap(([chatId, messages]) => {
        const match = findConversationMatch(messages, query);
        return match ? { chatId, ...match } : [];
      });
    },

    async chatArchiveFindMessages({ texts, from, to, chatIds, limit }) {
      const wanted = texts.map(plainly);
      const isMeant = chatIds && new Set(chatIds);
      const holding = wanted.length > 0 ? `AND ${linesSaid} > 0` : "";
      let found: (FoundMessage & { count: number })[] = [];
      const statement = `SELECT chat_id, message FROM chat_messages WHERE ${inStretch} ${holding} ORDER BY number DESC`;
      for await (const stretch of newestFirst(database)) {
        for (const { chat_id, message: stored } of database.all(statement, wanted.length > 0 ? [...stretch, wanted.join("\n")] : stretch)) {
          const chatId = String(chat_id);
          if (isMeant && !isMeant.has(chatId)) continue;
          const message = readJsonRecord(stored) as FoundMessage["message"] | null;
          if (!message || message.timestamp < from || message.timestamp > to) continue;
          const content = plainly(String(message.content));
          const count = wanted.filter((text) => content.includes(text)).length;
          if (count > 0 || wanted.length === 0) found.push({ chatId, message, count });
        }
        // Sorting keeps the newest first among equals.
        found = found.toSorted((one, other) => other.count - one.count).slice(0, limit);
        if (found.length === limit && found.every(({ count }) => count === wanted.length)) break;
      }
      return found.map(({ chatId, message }) => ({ chatId, message }));
    },

    async chatArchiveFindNaming(text, withCold = false) {
      const ids = new Set<string>();
      const statement = `SELECT DISTINCT chat_id FROM chat_messages WHERE ${inStretch} AND is_cold <= ? AND instr(message, ?)`;
      for await (const stretch of newestFirst(database)) {
        for (const { chat_id } of database.all(statement, [...stretch, withCold ? 1 : 0, text])) ids.add(String(chat_id));
      }
      return [...ids];
    },
  };
  return () => operations;
}

/** Goes through all messages, and lets others have their turn once it has worked for a while. */
async function* newestFirst(database: Database): AsyncGenerator<[after: number, upTo: number]> {
  let last = Number(database.get("SELECT max(number) AS last FROM chat_messages")?.["last"] ?? 0);
  let since = performance.now();
  for (; last > 0; last -= messagesAtOnce) {
    if (performance.now() - since > longestStretchMs) {
      await new Promise((resolve) => setImmediate(resolve));
      since = performance.now();
    }
    yield [last - messagesAtOnce, last];
  }
}

/** How many of the lines a text has. The database itself doesn't find "Café" for "cafe", and knows capital letters of English only. */
function countHeld(text: unknown, lines: unknown): number {
  const plain = plainly(String(text ?? ""));
  return String(lines).split("\n").filter((line) => plain.includes(line)).length;
}
