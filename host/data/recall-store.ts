import type { Database } from "node-sqlite3-wasm";
import { lessonScope, type RecallChannels, type RecallHit } from "#common/operations/recall-operations.ts";

const saveDocument = `
  INSERT INTO recall_documents (doc_id, scope, title, body, metadata_json, timestamp_ms) VALUES (?, ?, ?, ?, ?, ?)
  ON CONFLICT (doc_id) DO UPDATE SET scope = excluded.scope, title = excluded.title, body = excluded.body,
    metadata_json = excluded.metadata_json, timestamp_ms = excluded.timestamp_ms
`;
// A word in the title counts four times as much as one in the text.
const findDocuments = `
  SELECT doc_id AS docId, scope, document.title, document.body, metadata_json AS metadataJson,
    snippet(recall_index, 1, '', '', '…', 30) AS snippet
  FROM recall_index JOIN recall_documents AS document ON document.number = recall_index.rowid
  WHERE recall_index MATCH ? AND scope = ?
  ORDER BY bm25(recall_index, 4, 1), timestamp_ms DESC LIMIT ?
`;

export function recallFamily(database: Database): () => RecallChannels {
  const operations: RecallChannels = {
    "recall:fts5-upsert": async ({ docId, scope, title, body, metadataJson, timestampMs }) => {
      const values = [docId, scope, storable(title), storable(body), metadataJson ?? "", timestampMs ?? Date.now()];
      database.run(saveDocument, values);
      return { ok: true };
    },
    "recall:fts5-search": async ({ query, scopeFilter = lessonScope, limit = 20 }) => {
      const expression = matchExpression(query);
      const hits = expression ? database.all(findDocuments, [expression, scopeFilter, limit]) : [];
      return { ok: true, hits: hits as unknown as RecallHit[] };
    },
    "recall:fts5-delete": async ({ docId }) => {
      database.run("DELETE FROM recall_documents WHERE doc_id = ?", [docId]);
      return { ok: true };
    },
  };
  return () => operations;
}

/** The database's library ends a text at a zero character, and loses the end of one that holds half an emoji. */
export function storable(text: string): string {
  return text.replace(/[\0\p{Surrogate}]/gu, "\ufffd");
}

const longestQuery = 1000;

/** All words must occur, the last one as a beginning; "OR" in capitals parts alternatives. */
function matchExpression(query: string): string {
  const expression = query.slice(0, longestQuery).split(/\sOR\s/)
    .map((part) => part.match(/[\p{L}\p{N}][\p{L}\p{N}\p{M}]*/gu) ?? [])
    // Quoted, a word is never taken for a command of the search language.
    .map((words) => words.map((word) => `"${word}"`).join(" "))
    .filter(Boolean)
    .join(" OR ");
  return expression && `${expression}*`;
}
