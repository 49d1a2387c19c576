import type { Database } from "node-sqlite3-wasm";
import type { ArchivedSession, ChatArchiveOperations } from "#common/operations/chat-archive-operations.ts";
import { inTransaction } from "./database.ts";

// A window saves its whole list after each change: only what differs is written, and never a state older than the one
// that another window has saved. A stored time in the future comes from a clock that was wrong, and protects nothing.
const saveChat = `
  INSERT INTO chats (id, updated_at, chat) VALUES (?1, ?2, ?3)
  ON CONFLICT (id) DO UPDATE SET updated_at = excluded.updated_at, chat = excluded.chat
  WHERE chat <> excluded.chat AND (excluded.updated_at >= updated_at OR updated_at > ?4)
`;

export function chatArchiveFamily(database: Database): () => ChatArchiveOperations {
  const operations: ChatArchiveOperations = {
    chatArchiveLoadSessions: async () => {
      const rows = database.all("SELECT chat FROM chats ORDER BY updated_at DESC") as { chat: string }[];
      return rows.map(({ chat }) => JSON.parse(chat) as ArchivedSession);
    },
    chatArchiveSaveSessions: async (sessions) => {
      inTransaction(database, () => {
        const statement = database.prepare(saveChat);
        try {
          for (const session of sessions) {
            statement.run([session.id, session.updatedAt ?? 0, JSON.stringify(session), Date.now()]);
          }
        } finally {
          statement.finalize();
        }
      });
    },
  };
  return () => operations;
}
