import type { ArchivedChatChange } from "#common/operations/chat-archive-operations.ts";
import { onBroadcast, sendBroadcast } from "#platform/windows/broadcast.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { chatStore } from "../session/chat-store.ts";
import type { ChatChange } from "./chat-changes.ts";
import {
  chatsLoaded, countAsSaved, findUnsavedChanges, isOnlyStreaming, takeOverSaved, takeOverUnsaved,
} from "./saved-chats.ts";
import { archiveChatChanges } from "./session-storage.ts";
import { forgetUnsaved, keepUnsaved, unsavedChanges, type UnsavedChanges } from "./unsaved-changes.ts";
import { applyWarmWindow, makeRoom } from "./warm-window.ts";

const soonMs = 250;
/** A crash may take the last seconds of a text that streams in. */
const whileStreamingMs = 3_000;
const patienceMs = 1_000;
const retryMs = 5_000;
/** A hundred long chats at once, as after an import, are stored bit by bit: typing goes on meanwhile. */
const mostMessagesAtOnce = 400;
const windowId = crypto.randomUUID();

let timer: ReturnType<typeof setTimeout> | undefined;
let dueAt = Infinity;
/** The archive has still to be loaded, or to confirm the last changes. */
let isWaiting = true;
let isMainWindow = false;
let isWindowClosed = false;

/**
 * Every change of the chats goes to the archive soon after it was made, and from there to the other windows. What
 * the archive hasn't confirmed within a moment is kept in the page's store until it has; the main window takes over
 * what a closed one left there. Gives back what ends the saving.
 */
export function startChatSaving(): () => void {
  const ends = [
    chatStore.subscribe(planSave),
    onBroadcast("daravor_chats", ({ from, changes }) => {
      if (from !== windowId) void chatsLoaded.then(() => takeOverSaved(changes as unknown as ChatChange[]));
    }),
    runInMainWindow(() => {
      isMainWindow = true;
      // At its start no other window is at work, or the archive is out of reach for all of them.
      void chatsLoaded.then(() => takeOver(() => true));
      return unsavedChanges.subscribe(() => void chatsLoaded.then(() => takeOver((kept) => kept.isWindowClosed)));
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

async function save(): Promise<void> {
  dueAt = Infinity;
  const changes = findUnsavedChanges();
  if (changes.length === 0) return rest();
  if (isWaiting) return keep(changes);

  isWaiting = true;
  const impatience = setTimeout(() => keep(findUnsavedChanges()), patienceMs);
  const batch = firstOf(changes);
  const saved = await archiveChatChanges(batch);
  clearTimeout(impatience);
  isWaiting = false;
  countAsSaved(saved);
  if (saved.length > 0) sendBroadcast("daravor_chats", { from: windowId, changes: saved as unknown as ArchivedChatChange[] });
  const left = findUnsavedChanges();
  if (saved.length < batch.length) {
    keep(left);
    makeRoom();
    saveWithin(retryMs);
  } else if (left.length > 0) {
    planSave();
  } else {
    rest();
  }
}

function rest(): void {
  forgetUnsaved(windowId);
  if (isMainWindow) applyWarmWindow();
}

function firstOf(changes: readonly ChatChange[]): ChatChange[] {
  let messages = 0;
  return changes.filter((change, index) => (messages += change.messages?.length ?? 0) <= mostMessagesAtOnce || index === 0);
}

function keep(changes: ChatChange[], takenOver?: readonly UnsavedChanges[]): void {
  keepUnsaved({ id: windowId, changes, isWindowClosed }, takenOver);
}

/** Goes on with what other windows left unsaved. */
function takeOver(isLeft: (kept: UnsavedChanges) => boolean): void {
  const left = unsavedChanges.getState().filter((kept) => kept.id !== windowId && isLeft(kept));
  if (left.length === 0) return;
  takeOverUnsaved(left.flatMap(({ changes }) => changes));
  keep(findUnsavedChanges(), left);
}

/** The archive may get the changes still, but nobody is there to hear of it. */
function saveAtEnd(): void {
  clearTimeout(timer);
  isWindowClosed = true;
  const changes = findUnsavedChanges();
  if (changes.length === 0) return;
  keep(changes);
  void save();
}
