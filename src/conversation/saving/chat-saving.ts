import type { ArchivedChatChange } from "#common/operations/chat-archive-operations.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { chatStore, findSession } from "../session/chat-store.ts";
import type { ChatChange } from "./chat-changes.ts";
import {
  chatsLoaded, chatsToForget, countAsSaved, findUnsavedChanges, isOnlyStreaming, takeOverSaved, takeOverUnsaved,
} from "./saved-chats.ts";
import { archiveChatChanges, saveChatSessions } from "./session-storage.ts";
import { forgetUnsaved, keepUnsaved, unsavedChanges, type UnsavedChanges } from "./unsaved-changes.ts";
import { applyWarmWindow, makeRoom } from "./warm-window.ts";

const soonMs = 250;
/** A crash may take the last seconds of a text that streams in. */
const whileStreamingMs = 3_000;
const retryMs = 5_000;
const windowId = crypto.randomUUID();

let timer: ReturnType<typeof setTimeout> | undefined;
let dueAt = Infinity;
/** The archive has still to be loaded, or to confirm the last changes. */
let isWaiting = true;
let isMainWindow = false;
let isWindowClosed = false;

/**
 * How the chats last. Soon after a change, what is unsaved is noted in the page's store and goes to the archive: the
 * shell's, or the page's store itself where there is no shell. When that has it, the other windows hear of it and the
 * note goes. A note left behind, by a closed window or a crash, is for the main window to save. When all is saved, the
 * beginning of an overlong chat moves to the cold archive, where the model and the owner find it again.
 * Gives back what ends the saving.
 */
export function startChatSaving(): () => void {
  const ends = [
    chatStore.subscribe(planSave),
    chatsToForget.subscribe(planSave),
    onBroadcast("daravor_chats", ({ from, changes }) => {
      if (from === windowId) return;
      void chatsLoaded.then(() => takeOverSaved(changes as unknown as ChatChange[]));
      setTimeout(() => storeAgain(changes.map(({ id }) => id)), soonMs);
    }),
    runInMainWindow(() => {
      isMainWindow = true;
      // After a crash nothing tells that the windows are closed.
      void chatsLoaded.then(() => takeOver(() => true));
      const stop = unsavedChanges.subscribe(() => void chatsLoaded.then(() => takeOver((note) => note.isWindowClosed)));
      return () => {
        isMainWindow = false;
        stop();
      };
    }),
  ];
  void chatsLoaded.then(() => {
    isWaiting = false;
    planSave();
  });
  addEventListener("pagehide", saveAtEnd);
  return () => {
    for (const end of ends) end();
    removeEventListener("pagehide", saveAtEnd);
    saveAtEnd();
  };
}

function planSave(): void {
  const changes = findUnsavedChanges();
  const isStreaming = changes.length > 0 && changes.every(isOnlyStreaming);
  saveWithin(isStreaming ? whileStreamingMs : soonMs);
}

function saveWithin(delayMs: number): void {
  const wantedAt = Date.now() + delayMs;
  if (wantedAt >= dueAt) return;
  clearTimeout(timer);
  dueAt = wantedAt;
  timer = setTimeout(() => void save(), delayMs);
}

function saveAtEnd(): void {
  chatsToForget.update([]);
  clearTimeout(timer);
  isWindowClosed = true;
  void save();
}

async function save(): Promise<void> {
  dueAt = Infinity;
  const changes = findUnsavedChanges();
  if (changes.length === 0) return rest();
  keepUnsaved({ id: windowId, changes, isWindowClosed });
  if (isWaiting) return;

  isWaiting = true;
  const saved = await archiveChatChanges(changes);
  isWaiting = false;
  countAsSaved(saved);
  if (saved.length > 0) sendBroadcast("daravor_chats", { from: windowId, changes: saved as unknown as ArchivedChatChange[] });
  if (saved.length < changes.length) {
    makeRoom();
    saveWithin(retryMs);
  } else if (findUnsavedChanges().length > 0) {
    planSave();
  } else {
    rest();
  }
}

/** All is saved. */
function rest(): void {
  forgetUnsaved(windowId);
  if (isMainWindow) applyWarmWindow();
}

/** Two windows that write to one chat at the same moment undo each other's work in the page's store. The main one puts it right. */
function storeAgain(chatIds: readonly string[]): void {
  if (isMainWindow) saveChatSessions(chatIds.map((id) => findSession(id) ?? { id, isRemoved: true }));
}

/** Goes on with what other windows have not saved. */
function takeOver(isLeft: (note: UnsavedChanges) => boolean): void {
  const left = unsavedChanges.getState().filter((note) => note.id !== windowId && isLeft(note));
  if (left.length === 0) return;
  takeOverUnsaved(left.flatMap(({ changes }) => changes));
  keepUnsaved({ id: windowId, changes: findUnsavedChanges(), isWindowClosed }, left);
}
