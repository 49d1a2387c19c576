import type { Database } from "node-sqlite3-wasm";
import type { ArchivedSession, ChatArchiveOperations } from "#common/operations/chat-archive-operations.ts";
import { inTransaction } from "./database.ts";

// The page saves its whole list after each change; only what differs is written.
const saveChat = `
  INSERT INTO chats (id, updated_at, chat) VALUES (?, ?, ?)
  ON CONFLICT (id) DO UPDATE SET updated_at = excluded.updated_at, chat = excluded.chat
  WHERE chat <> excluded.chat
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
          for (const session of sessions) statement.run([session.id, session.updatedAt ?? 0, JSON.stringify(session)]);
        } finally {
          statement.finalize();
        }
      });
    },
  };
  return () => operations;
}
