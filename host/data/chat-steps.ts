/*
 * Builds the tables of the chat archive in steps, each of which relies on what the earlier ones
 * created. Chats begin as one JSON text each; then their messages move to rows of their own, with
 * a full-text index over the cold ones, and at last come the notes on removed chats and on saves.
 * Triggers keep the index in line with chat_messages, so code that writes messages doesn't touch
 * it.
 */
import type { SchemaSteps } from "./schema.ts";

/**
 * The index holds no texts but reads them from cold_texts, and to delete an entry it must be given
 * the text that was indexed. So the deleting triggers run BEFORE the change, while the view still
 * shows the old row, and the adding ones AFTER. The chat id is stored as hex to be one token,
 * where "chat_1" would split in two, and its weight of 0 keeps it out of the rank. In chats/3,
 * json_valid keeps a malformed message from failing the statement that touches it.
 */
export const chatSteps: SchemaSteps = {
  "chats/1": "CREATE TABLE chats (id TEXT PRIMARY KEY, updated_at REAL NOT NULL, chat TEXT NOT NULL)",
  "chats/2": `
    CREATE TABLE chat_messages (
      number INTEGER PRIMARY KEY, chat_id TEXT NOT NULL, message_id TEXT NOT NULL, position INTEGER NOT NULL,
      is_cold INTEGER NOT NULL, message TEXT NOT NULL, UNIQUE (chat_id, message_id)
    );
    CREATE INDEX messages_in_order ON chat_messages (chat_id, is_cold, position);
    INSERT OR IGNORE INTO chat_messages (chat_id, message_id, position, is_cold, message)
      SELECT chats.id, json_extract(item.value, '$.id'), item.key, 0, item.value
      FROM chats, json_each(chats.chat, '$.messages') AS item;
    UPDATE chats SET chat = json_remove(chat, '$.messages');

    CREATE TABLE cold_capsules (
      chat_id TEXT NOT NULL, mission_id TEXT NOT NULL, archived_at REAL NOT NULL, capsule TEXT NOT NULL,
      PRIMARY KEY (chat_id, archived_at, mission_id)
    );

    CREATE VIEW cold_texts AS SELECT number, hex(chat_id) AS chat,
      coalesce(json_extract(message, '$.missionDomainScope'), '') || ' ' || json_extract(message, '$.content') || ' '
        || coalesce(json_extract(message, '$.executedActions'), '') AS text
      FROM chat_messages WHERE is_cold;
    CREATE VIRTUAL TABLE cold_index USING fts5 (
      chat, text, content = 'cold_texts', content_rowid = 'number', tokenize = 'porter unicode61 remove_diacritics 2'
    );
    INSERT INTO cold_index (cold_index, rank) VALUES ('rank', 'bm25(0, 1)');
    CREATE TRIGGER cold_message_added AFTER INSERT ON chat_messages WHEN new.is_cold BEGIN
      INSERT INTO cold_index (rowid, chat, text) SELECT number, chat, text FROM cold_texts WHERE number = new.number;
    END;
    CREATE TRIGGER cold_message_leaves BEFORE UPDATE ON chat_messages WHEN old.is_cold BEGIN
      INSERT INTO cold_index (cold_index, rowid, chat, text) SELECT 'delete', number, chat, text FROM cold_texts
        WHERE number = old.number;
    END;
    CREATE TRIGGER cold_message_changed AFTER UPDATE ON chat_messages WHEN new.is_cold BEGIN
      INSERT INTO cold_index (rowid, chat, text) SELECT number, chat, text FROM cold_texts WHERE number = new.number;
    END;
    CREATE TRIGGER cold_message_removed BEFORE DELETE ON chat_messages WHEN old.is_cold BEGIN
      INSERT INTO cold_index (cold_index, rowid, chat, text) SELECT 'delete', number, chat, text FROM cold_texts
        WHERE number = old.number;
    END
  `,
  "chats/3": `
    CREATE TABLE removed_chats (id TEXT PRIMARY KEY);
    CREATE TABLE saved_notes (window_id TEXT PRIMARY KEY, number INTEGER NOT NULL);

    DROP VIEW cold_texts;
    CREATE VIEW cold_texts AS SELECT number, hex(chat_id) AS chat, CASE WHEN json_valid(message) THEN
      coalesce(json_extract(message, '$.missionDomainScope'), '') || ' ' || json_extract(message, '$.content') || ' '
        || coalesce(json_extract(message, '$.executedActions'), '') ELSE '' END AS text
      FROM chat_messages WHERE is_cold
  `,
};
