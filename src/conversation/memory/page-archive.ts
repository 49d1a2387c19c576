/*
 * Keeps a chat's old messages and task capsules in IndexedDB and answers pages, searches and file
 * look-ups from there. Batches are written in one transaction, after which the remembered messages
 * are dropped. Reads remember their result and fall back on it when the database fails, so a
 * failed read gives older data or an empty list, while a failed write throws. Records of deleted
 * chats are removed here unless the shell offers its own archive.
 */
import type { DBSchema } from "idb";
import type { TaskCapsule } from "#common/operations/chat-archive-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { indexedStore } from "#platform/storage/indexed-store.ts";
import { chatFact, goneChats } from "../session/chat-fact.ts";
import type { ChatMessage } from "../session/chat-types.ts";
import { shrinkAttachments } from "../saving/shrink-attachments.ts";
import type { ColdArchive, ColdBatch } from "./cold-archive.ts";

interface ColdSchema extends DBSchema {
  cold_messages: {
    key: string;
    /**
     * Without a seq, a record is ordered by its message's timestamp.
     */
    value: { pk: string; sessionId: string; seq?: number; message: ChatMessage };
    indexes: { by_session: string };
  };
  cold_capsules: {
    key: string;
    value: { pk: string; sessionId: string; capsule: TaskCapsule };
    indexes: { by_session: string };
  };
}

const coldStore = indexedStore<ColdSchema>({
  name: "daravor_cold_chat",
  version: 1,
  // IndexedDB runs this only when the version rises, so a changed store or index needs a higher
  // version and must cope with stores that already exist.
  upgrade(database) {
    for (const name of ["cold_messages", "cold_capsules"] as const) {
      database.createObjectStore(name, { keyPath: "pk" }).createIndex("by_session", "sessionId");
    }
  },
});

const mostWithFiles = 3;

/** What was last read of each chat. It answers when the database doesn't. */
const lastMessages = chatFact<ChatMessage[] | undefined>(undefined);
const lastCapsules = chatFact<TaskCapsule[]>([]);

/** The archive of a page without a shell. */
export const pageArchive: ColdArchive = {
  async append({ sessionId, messages, capsules }) {
    const stored = messages.map(stripMessageForStorage).filter((message) => message !== null);
    await writeBatch({ sessionId, messages: stored, capsules });
    // Read back and not added up, because a message stored before is replaced and doesn't raise
    // the total.
    const all = await loadColdMessages(sessionId);
    return { appendedCount: stored.length, totalColdCount: all.length };
  },
  async loadPage({ sessionId, offset, limit }) {
    const all = await loadColdMessages(sessionId);
    // The offset counts back from the newest message. Of 100 messages, offset 20 and limit 30 give
    // those from 50 up to 80, with more before them; an offset past 100 gives an empty page.
    const end = Math.max(all.length - offset, 0);
    const start = Math.max(end - limit, 0);
    return { messages: all.slice(start, end), hasMore: start > 0, totalColdCount: all.length };
  },
  async search({ sessionId, ...request }) {
    // They come with long lists of words.
    const [{ findCapsules }, { rankColdMessagesBm25 }] = await Promise.all([import("#common/search/find-capsules.ts"), import("./cold-ranking.ts")]);
    const messages = await loadColdMessages(sessionId);
    const capsules = findCapsules(await loadColdCapsules(sessionId), request);
    return { hits: rankColdMessagesBm25({ messages, ...request }), capsules, totalColdCount: messages.length };
  },
  async getCapsules({ sessionId }) {
    const [capsules, messages] = await Promise.all([loadColdCapsules(sessionId), loadColdMessages(sessionId)]);
    return { capsules, totalColdCount: messages.length };
  },
  async findFiles({ sessionId, text }) {
    const { namesFile } = await import("#common/search/names-file.ts");
    const messages = await loadColdMessages(sessionId);
    return messages.filter(({ attachments = [] }) => attachments.some(({ name }) => namesFile(text, name))).slice(-mostWithFiles);
  },
};

/** The shell's archive does this by itself. */
goneChats.subscribe((chatIds) => {
  if (!getShellBridge()?.chatArchiveSaveSessions) for (const id of chatIds) void forgetColdChat(id);
});

async function forgetColdChat(sessionId: string): Promise<void> {
  await coldStore.run(async (database) => {
    for (const name of ["cold_messages", "cold_capsules"] as const) {
      const keys = await database.getAllKeysFromIndex(name, "by_session", sessionId);
      await Promise.all(keys.map((key) => database.delete(name, key)));
    }
  });
}

/** Null for what needs no storing. */
function stripMessageForStorage(message: ChatMessage): ChatMessage | null {
  // The id is part of the record's key, so a message without one can't be stored.
  if (!message?.id || message.isColdReceipt) return null;
  const { liveStepStatus: _gone, ...rest } = shrinkAttachments(message, { stored: 220_000, unstored: 450_000 });
  return { ...rest, isStreaming: false };
}

async function writeBatch({ sessionId, messages, capsules }: ColdBatch): Promise<void> {
  const written = await coldStore.run(async (database) => {
    const transaction = database.transaction(["cold_messages", "cold_capsules"], "readwrite");
    const messageStore = transaction.objectStore("cold_messages");
    // Milliseconds times 1000 leave room to number a batch: at 5 ms, the first three messages get
    // 5000, 5001 and 5002.
    const first = Date.now() * 1000;
    for (const [index, message] of messages.entries()) {
      const pk = `${sessionId}/${message.id}`;
      // A message that was stored before keeps its seq, so a new version of it doesn't move to the
      // end. Await nothing but this transaction's own requests here, or IndexedDB commits it too
      // early.
      const known = await messageStore.get(pk);
      await messageStore.put({ pk, sessionId, seq: known?.seq ?? first + index, message });
    }
    for (const capsule of capsules) {
      // The time is part of the key, so a mission that is archived twice keeps both capsules.
      const pk = `${sessionId}/${capsule.missionId}/${capsule.archivedAt}`;
      await transaction.objectStore("cold_capsules").put({ pk, sessionId, capsule });
    }
    await transaction.done;
  });
  if (!written.ok) throw new Error(written.error);
  // Replacing a message leaves the count unchanged, and loadColdMessages would then take the old
  // copy for current.
  lastMessages.forget(sessionId);
}

/** Oldest first. */
async function loadColdMessages(sessionId: string): Promise<ChatMessage[]> {
  const known = lastMessages.get(sessionId);
  const read = await coldStore.run(async (database) => {
    // An equal count stands for "nothing new", which spares reading every record again.
    if (known && (await database.countFromIndex("cold_messages", "by_session", sessionId)) === known.length) return known;
    const records = await database.getAllFromIndex("cold_messages", "by_session", sessionId);
    // A timestamp in milliseconds is far smaller than a seq, so records without one come before
    // the numbered ones.
    const orderOf = ({ seq, message }: (typeof records)[number]) => seq ?? message.timestamp ?? 0;
    return records.sort((one, other) => orderOf(one) - orderOf(other)).map(({ message }) => message);
  });
  if (read.ok) lastMessages.set(sessionId, read.value);
  return lastMessages.get(sessionId) ?? [];
}

/** Oldest first. */
async function loadColdCapsules(sessionId: string): Promise<TaskCapsule[]> {
  const read = await coldStore.run((database) => database.getAllFromIndex("cold_capsules", "by_session", sessionId));
  if (read.ok) {
    const capsules = read.value.map(({ capsule }) => capsule);
    lastCapsules.set(sessionId, capsules.sort((one, other) => (one.archivedAt ?? 0) - (other.archivedAt ?? 0)));
  }
  return lastCapsules.get(sessionId);
}
