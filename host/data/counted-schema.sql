-- The database as the studio made it while it counted its steps, with something in every place.
CREATE TABLE chats (id TEXT PRIMARY KEY, updated_at REAL NOT NULL, chat TEXT NOT NULL);

CREATE TABLE recall_documents (
  number INTEGER PRIMARY KEY, doc_id TEXT NOT NULL UNIQUE, scope TEXT NOT NULL,
  title TEXT NOT NULL, body TEXT NOT NULL, metadata_json TEXT NOT NULL, timestamp_ms REAL NOT NULL
);
CREATE VIRTUAL TABLE recall_index USING fts5 (
  title, body, content = 'recall_documents', content_rowid = 'number',
  tokenize = 'unicode61 remove_diacritics 2', prefix = '2 3'
);
CREATE TRIGGER recall_added AFTER INSERT ON recall_documents BEGIN
  INSERT INTO recall_index (rowid, title, body) VALUES (new.number, new.title, new.body);
END;
CREATE TRIGGER recall_removed AFTER DELETE ON recall_documents BEGIN
  INSERT INTO recall_index (recall_index, rowid, title, body) VALUES ('delete', old.number, old.title, old.body);
END;
CREATE TRIGGER recall_changed AFTER UPDATE ON recall_documents BEGIN
  INSERT INTO recall_index (recall_index, rowid, title, body) VALUES ('delete', old.number, old.title, old.body);
  INSERT INTO recall_index (rowid, title, body) VALUES (new.number, new.title, new.body);
END;

CREATE TABLE vault_entries (id TEXT PRIMARY KEY, entry TEXT NOT NULL, other_ids TEXT NOT NULL, sealed_secret TEXT);
CREATE TABLE settings_secrets (name TEXT PRIMARY KEY, sealed_secret TEXT NOT NULL);

CREATE TABLE projects (
  number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, path TEXT NOT NULL UNIQUE, record TEXT NOT NULL,
  is_active INTEGER NOT NULL
);

INSERT INTO chats VALUES ('chat_1', 7, '{"id":"chat_1","createdAt":1,"updatedAt":7,"messages":[{"id":"m1","content":"Hello"},{"id":"m2","content":"Good day"}]}');
INSERT INTO recall_documents VALUES (1, 'tea', 'notes', 'Tea', 'It is green.', '', 1);
INSERT INTO vault_entries VALUES ('entry_1', '{"id":"entry_1"}', '[]', 'sealed');
INSERT INTO settings_secrets VALUES ('gemini', 'sealed');
INSERT INTO projects VALUES (1, 'project_1', '/projects/one', '{"id":"project_1"}', 1);
PRAGMA user_version = 1;

-- The second step.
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
END;
PRAGMA user_version = 2;
