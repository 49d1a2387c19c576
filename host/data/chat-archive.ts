/*
 * Keeps chats in SQLite for several windows that save at the same time: the facts of a chat as one
 * JSON text, each message in a row of its own. A save runs in one transaction, which looks for
 * messages of other windows, then writes the change, then reads the resulting order. Cold messages
 * share the table, but loading, removing single messages and ordering pass them by. A change to a
 * chat that isn't stored may be handed back instead of written.
 */
import type { Database } from "node-sqlite3-wasm";
import type {
  ArchivedChatChange, ArchivedListEntry, ArchivedSession, MissedMessages, SavedChatOperations, SavedNote, UnknownChat,
} from "#common/operations/chat-archive-operations.ts";
import { withoutNulls } from "#common/stored/without-nulls.ts";
import { inTransaction } from "./database.ts";
import { readJsonRecord } from "./read-json-record.ts";

/**
 * An unchanged chat isn't written again.
 */
const saveChat = `
  INSERT INTO chats (id, updated_at, chat) VALUES (?1, ?2, ?3)
  ON CONFLICT (id) DO UPDATE SET updated_at = excluded.updated_at, chat = excluded.chat WHERE chat <> excluded.chat
`;
/**
 * A new message goes behind the others: with 41 as the highest number in the table, it gets
 * position 42. One that exists keeps its position and its is_cold, so a late edit neither moves it
 * nor brings it back from the cold archive.
 */
const saveMessage = `
  INSERT INTO chat_messages (chat_id, message_id, position, is_cold, message)
  VALUES (?1, ?2, (SELECT coalesce(max(number), 0) + 1 FROM chat_messages), 0, ?3)
  ON CONFLICT (chat_id, message_id) DO UPDATE SET message = excluded.message WHERE message <> excluded.message
`;
/**
 * A window that doesn't know yet that a message has become cold can't delete it with this.
 */
const removeMessage = "DELETE FROM chat_messages WHERE chat_id = ? AND message_id = ? AND is_cold = 0";
const placesOfChat = "SELECT message_id, position FROM chat_messages WHERE chat_id = ? AND is_cold = 0 ORDER BY position";
const placeMessage = "UPDATE chat_messages SET position = ? WHERE chat_id = ? AND message_id = ?";
const listChats = "SELECT id, updated_at AS updatedAt, chat FROM chats ORDER BY updated_at DESC";
// A window that closes at the wrong moment doesn't tell how many messages it has moved to the cold archive.
const loadChat = `
  SELECT chat, (SELECT count(*) FROM chat_messages WHERE chat_id = chats.id AND is_cold = 1) AS coldMessageCount
  FROM chats WHERE id = ?
`;
/**
 * The number decides between messages with equal positions.
 */
const loadMessages = "SELECT message FROM chat_messages WHERE chat_id = ? AND is_cold = 0 ORDER BY position, number";
/**
 * The message ?2 may itself be cold by now and still marks the place. If it is gone, the
 * comparison is with NULL and finds nothing.
 */
const messagesBehind = `
  SELECT message FROM chat_messages WHERE chat_id = ?1 AND is_cold = 0
    AND position > (SELECT position FROM chat_messages WHERE chat_id = ?1 AND message_id = ?2) ORDER BY position
`;
/**
 * A note never goes back: after 7, a late 5 leaves 7.
 */
const saveNote = `
  INSERT INTO saved_notes (window_id, number) VALUES (?, ?)
  ON CONFLICT (window_id) DO UPDATE SET number = max(number, excluded.number)
`;

export function chatArchiveFamily(database: Database): () => SavedChatOperations {
  const operations: SavedChatOperations = {
    chatArchiveListSessions: async () => {
      const chats = database.all(listChats) as { id: string; updatedAt: number; chat: string }[];
      return chats.map(({ id, updatedAt, chat }): ArchivedListEntry => {
        // It comes with the messages.
        const { missionLedger: _, ...known } = readJsonRecord(chat) ?? { updatedAt };
        // The id of the row wins over one in the JSON.
        const facts = { ...known, id } as ArchivedListEntry;
        // With its first message, a chat is newer than it was. To ask for each would take longer than all the rest.
        const isEmpty = Number(facts["createdAt"]) >= Number(facts.updatedAt) && !database.get("SELECT 1 FROM chat_messages WHERE chat_id = ?", [id]);
        return { ...facts, ...(isEmpty && { messages: [] }) };
      });
    },
    chatArchiveLoadSessions: async (chatIds) => {
      // Without ids, all chats come, newest first. Given ids keep their order, and those without a
      // stored chat drop out.
      const ids = chatIds ?? database.all("SELECT id FROM chats ORDER BY updated_at DESC").map(({ id }) => String(id));
      return ids.map((id) => readChat(database, id)).filter((chat) => chat !== null);
    },
    chatArchiveSaveSessions: async (changes, notes = []) =>
      inTransaction(database, () => {
        const missed: MissedMessages[] = [];
        const unknownChats = changes.flatMap((change) => {
          // This has to come before saveChange, which may remove or move the very message that the
          // change follows.
          const messages = findMissed(database, change);
          const unknown = saveChange(database, change);
          // Read after saving, the order has the window's own new messages as well as the missed
          // ones.
          if (messages.length > 0) missed.push({ id: change.id, messages, messageOrder: idsInOrder(database, change.id) });
          return unknown ?? [];
        });
        // The window will save it all once more.
        if (unknownChats.length === 0) for (const { windowId, number } of notes) database.run(saveNote, [windowId, number]);
        return { unknownChats, ...(missed.length > 0 && { missed }) };
      }),
    chatArchiveFindSavedNotes: async (windowIds) =>
      windowIds.flatMap((windowId) =>
        database.all("SELECT window_id AS windowId, number FROM saved_notes WHERE window_id = ?", [windowId]) as unknown as SavedNote[]),
  };
  return () => operations;
}

function readChat(database: Database, id: string): ArchivedSession | null {
  const stored = database.get(loadChat, [id]) as { chat: string; coldMessageCount: number } | null;
  if (!stored) return null;
  const { chat, coldMessageCount } = stored;
  // One unreadable message is left out and doesn't cost the whole chat.
  const messages = database.all(loadMessages, [id]).map(({ message }) => readJsonRecord(message)).filter((message) => message !== null);
  return { ...readJsonRecord(chat), id, ...(coldMessageCount > 0 && { coldMessageCount }), messages: messages as ArchivedSession["messages"] };
}

/** What another window has put where this one puts its new messages. */
function findMissed(database: Database, { id, follows, messages = [] }: ArchivedChatChange): MissedMessages["messages"] {
  if (!follows) return [];
  // A message that is saved a second time already stands behind the one it follows, and isn't news
  // to its window.
  const own = new Set(messages.map((message) => message.id));
  const behind = database.all(messagesBehind, [id, follows]).map(({ message }) => readJsonRecord(message) as MissedMessages["messages"][number] | null);
  return behind.filter((message) => message !== null && !own.has(message.id)) as MissedMessages["messages"];
}

function idsInOrder(database: Database, chatId: string): string[] {
  return database.all(placesOfChat, [chatId]).map((row) => String(row["message_id"]));
}

/** Gives back the chat when the archive doesn't have it. */
function saveChange(database: Database, change: ArchivedChatChange): UnknownChat | null {
  // What is taken out here stays out of the stored JSON; the remaining fields are merged into it.
  const { messages = [], removedMessageIds = [], messageOrder, follows: _follows, isRemoved, isClosed, ...fields } = change;
  const { id } = fields;
  if (isRemoved) {
    // Cold messages and capsules go too, so nothing of the chat can be found later.
    for (const [table, column] of [["chats", "id"], ["chat_messages", "chat_id"], ["cold_capsules", "chat_id"]]) {
      database.run(`DELETE FROM ${table} WHERE ${column} = ?`, [id]);
    }
    // Remembered so that a window which still has the chat learns that it was removed, and not
    // merely that it is unknown.
    database.run("INSERT OR IGNORE INTO removed_chats (id) VALUES (?)", [id]);
    return null;
  }
  const stored = database.get("SELECT chat FROM chats WHERE id = ?", [id]) as { chat: string } | null;
  // Only a change with createdAt can make a chat, and a closed chat without messages isn't made at
  // all. A mere change of some field to a chat that isn't stored is therefore handed back.
  if (!stored && (fields.createdAt === undefined || (isClosed && messages.length === 0))) {
    return { id, isRemoved: database.get("SELECT id FROM removed_chats WHERE id = ?", [id]) !== null };
  }
  if (!stored) database.run("DELETE FROM removed_chats WHERE id = ?", [id]);
  // Fields of the change win over stored ones; those it doesn't mention stay.
  const chat = withoutNulls({ ...readJsonRecord(stored?.chat), ...fields });
  database.run(saveChat, [id, Number(chat.updatedAt ?? 0), JSON.stringify(chat)]);
  for (const message of messages) database.run(saveMessage, [id, message.id, JSON.stringify(message)]);
  // Removing comes after saving, so an id in both lists ends up removed. Ordering comes last
  // because it needs the final set of rows.
  for (const messageId of removedMessageIds) database.run(removeMessage, [id, messageId]);
  if (messageOrder) orderMessages(database, id, messageOrder);
  return null;
}

/** Deals the places of the chat's messages out anew; those that another window has added come last. */
function orderMessages(database: Database, chatId: string, messageOrder: readonly string[]): void {
  const rows = database.all(placesOfChat, [chatId]) as { message_id: string; position: number }[];
  const present = new Set(rows.map((row) => row.message_id));
  // Ids that aren't in the chat drop out, and a repeated id counts once. With a, b and c stored,
  // the order c, x, a gives c, a, b.
  const ids = new Set([...messageOrder.filter((id) => present.has(id)), ...present]);
  // The same positions are handed out again: if a, b and c had 3, 5 and 9, then c gets 3, a gets 5
  // and b gets 9. There are as many ids as rows.
  [...ids].forEach((messageId, index) => database.run(placeMessage, [rows[index]?.position ?? 0, chatId, messageId]));
}
