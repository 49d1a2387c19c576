/*
 * Moves messages out of their chat by marking them cold, and finds them again by page, file name,
 * day or words. A search gathers candidates from the days a query means and from the full-text
 * index, then leaves the choice to rankMessages. Capsules are kept in a table of their own and
 * searched apart from the messages. Each answer with a total counts the cold rows afresh.
 */
import type { Database } from "node-sqlite3-wasm";
import type {
  ColdArchiveOperations, ColdMessage, ColdSearchAnswer, ColdSearchRequest, TaskCapsule,
} from "#common/operations/chat-archive-operations.ts";
import { daysMeantIn } from "#common/search/days-meant.ts";
import { findCapsules } from "#common/search/find-capsules.ts";
import { namesFile } from "#common/search/names-file.ts";
import { rankMessages } from "#common/search/rank-messages.ts";
import { relatedWords, searchWords } from "#common/search/search-terms.ts";
import { inTransaction } from "./database.ts";
import { readJsonRecord } from "./read-json-record.ts";

// The message may stand in its chat's list still, where it ends with this.
const moveMessage = `
  INSERT INTO chat_messages (chat_id, message_id, position, is_cold, message)
  VALUES (?1, ?2, (SELECT coalesce(max(number), 0) + 1 FROM chat_messages), 1, ?3)
  ON CONFLICT (chat_id, message_id) DO UPDATE SET is_cold = 1, message = excluded.message
`;
/**
 * The same mission archived at another time makes a capsule of its own; only an equal time
 * replaces the old one.
 */
const saveCapsule = `
  INSERT INTO cold_capsules (chat_id, mission_id, archived_at, capsule) VALUES (?, ?, ?, ?)
  ON CONFLICT DO UPDATE SET capsule = excluded.capsule
`;
/**
 * Newest first, so that an offset counts back from the end of the chat; whoever wants reading
 * order reverses the rows.
 */
const loadPage = `
  SELECT message FROM chat_messages WHERE chat_id = ? AND is_cold = 1 AND json_valid(message)
  ORDER BY position DESC LIMIT ? OFFSET ?
`;
/**
 * JSON.stringify writes no spaces, so a message with files has this very text, and one with an
 * empty list doesn't. A message gives one row for each of its files.
 */
const listFiles = `
  SELECT number, json_extract(file.value, '$.name') AS name
  FROM (SELECT number, position, message FROM chat_messages WHERE chat_id = ? AND is_cold = 1 AND instr(message, '"attachments":[{') AND json_valid(message)),
    json_each(message, '$.attachments') AS file
  ORDER BY position DESC
`;
/**
 * No chat is asked for here: the match expression has to name it, or messages of other chats would
 * come along.
 */
const findMessages = `
  SELECT message FROM (SELECT rowid AS found FROM cold_index WHERE cold_index MATCH ? ORDER BY rank LIMIT ?)
  JOIN chat_messages ON number = found
`;
/**
 * A day includes its start but not its end, so midnight belongs to one day only.
 */
const findOfDays = `
  SELECT message FROM chat_messages WHERE chat_id = ? AND is_cold = 1 AND json_valid(message)
  AND json_extract(message, '$.timestamp') >= ? AND json_extract(message, '$.timestamp') < ? ORDER BY position DESC LIMIT ?
`;
/** The index finds this many, of which the ranking takes the best. */
const candidateCount = 100;
/** What more common words would add hardly changes what is found, and makes a search of a long archive slow. */
const mostMatches = 5_000;
/**
 * Counted in words, before related ones are added.
 */
const longestQuery = 40;
/** Their texts may be long. */
const mostWithFiles = 3;

export function coldArchiveFamily(database: Database): () => ColdArchiveOperations {
  const countCold = (sessionId: string) =>
    Number(database.get("SELECT count(*) AS count FROM chat_messages WHERE chat_id = ? AND is_cold = 1", [sessionId])?.["count"]);
  const capsulesOf = (sessionId: string) => {
    const rows = database.all("SELECT capsule FROM cold_capsules WHERE chat_id = ? ORDER BY archived_at", [sessionId]);
    return rows.map(({ capsule }) => readJsonRecord(capsule) as TaskCapsule | null).filter((capsule) => capsule !== null);
  };

  const operations: ColdArchiveOperations = {
    chatColdAppend: async ({ sessionId, messages, capsules }) => {
      // Messages and capsules arrive together or not at all.
      inTransaction(database, () => {
        for (const message of messages) database.run(moveMessage, [sessionId, message.id, JSON.stringify(message)]);
        for (const capsule of capsules) {
          database.run(saveCapsule, [sessionId, capsule.missionId, capsule.archivedAt, JSON.stringify(capsule)]);
        }
      });
      return { appendedCount: messages.length, totalColdCount: countCold(sessionId) };
    },
    chatColdLoadPage: async ({ sessionId, offset, limit }) => {
      const messages = readMessages(database, loadPage, [sessionId, limit, offset]).reverse();
      const totalColdCount = countCold(sessionId);
      // Of 10 messages with a limit of 3, offset 6 has more behind it, as 9 < 10. Offset 9 brings
      // a single message, and that ends it.
      return { messages, hasMore: messages.length === limit && offset + limit < totalColdCount, totalColdCount };
    },
    chatColdSearch: async (request) => ({
      hits: search(database, request),
      capsules: findCapsules(capsulesOf(request.sessionId), request),
      totalColdCount: countCold(request.sessionId),
    }),
    chatColdGetCapsules: async ({ sessionId }) => ({ capsules: capsulesOf(sessionId), totalColdCount: countCold(sessionId) }),
    chatColdFindFiles: async ({ sessionId, text }) => {
      const named = database.all(listFiles, [sessionId]).filter(({ name }) => namesFile(text, String(name)));
      // Rows come newest first and a Set keeps that order, so the cut leaves the newest messages,
      // each once however many of its files fit.
      const numbers = [...new Set(named.map(({ number }) => Number(number)))].slice(0, mostWithFiles);
      return numbers.flatMap((number) => readMessages(database, "SELECT message FROM chat_messages WHERE number = ?", [number])).reverse();
    },
  };
  return () => operations;
}

function search(database: Database, request: ColdSearchRequest): ColdSearchAnswer["hits"] {
  const { spans, rest } = daysMeantIn(request.query);
  // The words that named a day are gone from the rest, so they aren't looked up as text as well.
  const words = [...new Set(searchWords(rest))].slice(0, longestQuery);
  const ofDays = spans.flatMap(({ from, to }) => readMessages(database, findOfDays, [request.sessionId, from, to, candidateCount]));
  // Without words, the days alone decide. With neither words nor days, the newest messages are the
  // candidates.
  const others = words.length > 0
    ? readMessages(database, findMessages, [matchExpression(database, words, request), candidateCount])
    : spans.length > 0 ? [] : readMessages(database, loadPage, [request.sessionId, candidateCount, 0]).reverse();
  // A message found both by its day and by its words is ranked once.
  const candidates = new Map([...ofDays, ...others].map((message) => [message.id, message]));
  return rankMessages([...candidates.values()], request.query, request);
}

/** What is in the chat with any of the words, or of those that speak of the same things: the rarest ones. */
function matchExpression(database: Database, words: readonly string[], { sessionId, excludedDomains = [] }: ColdSearchRequest): string {
  const counter = database.prepare("SELECT count(*) AS count FROM cold_index WHERE cold_index MATCH ?");
  // Counted over the cold messages of all chats, since the index is asked for the word alone.
  const counted = [...new Set(words.flatMap(relatedWords))].map((word) => ({
    phrase: quoted(word),
    count: Number(counter.get(`text : ${quoted(word)}`)?.["count"]),
  }));
  // A prepared statement holds memory of the database until it is finalized.
  counter.finalize();
  let matches = 0;
  // The sum runs on from the rarest word: counts of 10, 4000 and 3000 add up to 10, 4010 and 7010,
  // so the third word is dropped. The first stays even if it alone exceeds the limit, as the
  // expression needs a word.
  const rarest = counted
    .toSorted((one, other) => one.count - other.count)
    .filter(({ count }, index) => (matches += count) <= mostMatches || index === 0);
  const excluded = excludedDomains.filter((domain) => searchWords(domain).length > 0);
  // The index has the chat id in capital hex and this is lower case, but its tokenizer makes no
  // difference between them.
  const wanted = `chat : ${Buffer.from(sessionId).toString("hex")} AND text : (${rarest.map(({ phrase }) => phrase).join(" OR ")})`;
  // With one excluded domain this reads (chat : 636861745f31 AND text : ("lease" OR "rent")) NOT
  // text : "jobber".
  return [`(${wanted})`, ...excluded.map((domain) => `text : ${quoted(domain)}`)].join(" NOT ");
}

/** Quoted, a word is never taken for a command of the search language. */
function quoted(text: string): string {
  // A quote inside would end the phrase early, so quotes are dropped.
  return `"${text.replaceAll('"', "")}"`;
}

/**
 * The query must select a column named message; rows that can't be read are left out.
 */
function readMessages(database: Database, query: string, values: (string | number | null)[]): ColdMessage[] {
  return database.all(query, values)
    .map(({ message }) => readJsonRecord(message) as ColdMessage | null)
    .filter((message) => message !== null);
}
