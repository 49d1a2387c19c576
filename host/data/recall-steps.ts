/*
 * Creates the table of recall documents and a full-text index over their titles and bodies. The
 * index stores no texts of its own but reads them from the table by number, so triggers must carry
 * every insert, delete and update into it.
 */
import type { SchemaSteps } from "./schema.ts";

/**
 * A 'delete' row must name the old title and body exactly, or their words stay in the index.
 */
export const recallSteps: SchemaSteps = {
  "recall/1": `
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
    END
  `,
};
