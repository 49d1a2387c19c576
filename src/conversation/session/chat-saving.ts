import type { ArchivedChatChange } from "#common/operations/chat-archive-operations.ts";
import { getShellBridge, getShellConnection } from "#platform/shell/shell-bridge.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { batchesOnTheirWay } from "../memory/archive-batches.ts";
import type { ChatChange } from "./chat-changes.ts";
import { chatStore } from "./chat-store.ts";
import { areChatsLoaded, countAsSaved, findUnsavedChanges, isOnlyStreaming, setSaved, takeOverChanges } from "./saved-chats.ts";
import { loadChatSessions, removedChats, saveChatSessions } from "./session-storage.ts";
import { applyWarmWindow, isRoomScarce, makeRoom } from "./warm-window.ts";

const soonMs = 250;
/** A crash may take the last seconds of a text that streams in. */
const whileStreamingMs = 3_000;
const retryMs = 5_000;
/** A hundred long chats at once, as after an import, are stored bit by bit: typing goes on meanwhile. */
const mostMessagesAtOnce = 400;
const windowId = crypto.randomUUID();

let timer: ReturnType<typeof setTimeout> | undefined;
let dueAt = Infinity;
let isMainWindow = false;

/**
 * Stores every change of the chats soon after it was made and tells the other windows, which take it
 * over. Gives back what ends that.
 */
export function startChatSaving(): () => void {
  const ends = [
    chatStore.subscribe(planSave),
    batchesOnTheirWay.subscribe(planSave),
    onBroadcast("daravor_chats", ({ from, changes }) => {
      if (from !== windowId) takeOverChanges(changes as unknown as ChatChange[]);
    }),
    runInMainWindow(() => {
      isMainWindow = true;
      return () => void (isMainWindow = false);
    }),
  ];
  addEventListener("pagehide", saveAtEnd);
  planSave();
  return () => {
    for (const end of ends) end();
    removeEventListener("pagehide", saveAtEnd);
    saveAtEnd();
  };
}

function planSave(): void {
  const changes = findUnsavedChanges();
  if (changes.length > 0) saveWithin(changes.every(isOnlyStreaming) ? whileStreamingMs : soonMs);
}

function saveWithin(delayMs: number): void {
  const wantedAt = Date.now() + delayMs;
  if (wantedAt >= dueAt) return;
  clearTimeout(timer);
  dueAt = wantedAt;
  timer = setTimeout(() => {
    dueAt = Infinity;
    save(firstOf(findUnsavedChanges()));
    // Two windows would archive the same messages with a summary each.
    if (isMainWindow) applyWarmWindow();
    planSave();
  }, delayMs);
}

function saveAtEnd(): void {
  clearTimeout(timer);
  dueAt = Infinity;
  save(findUnsavedChanges());
}

function firstOf(changes: readonly ChatChange[]): ChatChange[] {
  let messages = 0;
  return changes.filter((change, index) => (messages += change.messages?.length ?? 0) <= mostMessagesAtOnce || index === 0);
}

function save(changes: readonly ChatChange[]): void {
  if (changes.length === 0) return;
  const takeBack = countAsSaved(changes.map(({ id }) => id));
  const archive = getShellBridge()?.chatArchiveSaveSessions;
  if (!archive) return saveInPage(changes);
  // The archive may be about to fail, and this page to close before it is back.
  const isArchiveReady = areChatsLoaded() && getShellConnection()?.status.getState() !== "lost";
  if (!isArchiveReady) saveChatSessions(changes, { areMessagesArchived: false });
  if (!areChatsLoaded()) return;

  const removed = changes.filter(({ isRemoved }) => isRemoved).map(({ id }) => id);
  if (removed.length > 0) removedChats.update((ids) => [...new Set([...ids, ...removed])]);
  archive(forArchive(changes)).then(
    () => {
      saveChatSessions(changes);
      if (removed.length > 0) removedChats.update((ids) => ids.filter((id) => !removed.includes(id)));
      tellOtherWindows(changes);
    },
    (error) => {
      console.error("[DaraVor Chat] the chats could not be archived; the studio tries again", error);
      takeBack();
      saveChatSessions(changes, { areMessagesArchived: false });
      setTimeout(planSave, retryMs);
    },
  );
}

function saveInPage(changes: readonly ChatChange[]): void {
  const isStored = saveChatSessions(changes);
  if (!isStored) {
    // The store has the end of these chats at most. With more room they are stored whole.
    const stored = new Map(loadChatSessions().map((chat) => [chat.id, chat]));
    for (const { id } of changes) setSaved(id, stored.get(id));
  }
  if (!isStored || isRoomScarce()) makeRoom();
  tellOtherWindows(changes);
}

function tellOtherWindows(changes: readonly ChatChange[]): void {
  sendBroadcast("daravor_chats", { from: windowId, changes: forArchive(changes) });
}

/** The same, without what only the page knows of its fields. */
function forArchive(changes: readonly ChatChange[]): ArchivedChatChange[] {
  return changes as unknown as ArchivedChatChange[];
}
