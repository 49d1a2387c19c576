import type { SavedNote } from "#common/operations/chat-archive-operations.ts";
import { pause } from "#common/pause.ts";
import { laterPart } from "#platform/later-part.ts";
import { getShellConnection } from "#platform/shell/shell-bridge.ts";
import { copyTrouble } from "#platform/storage/copy-with-host.ts";
import { onBroadcast, sendBroadcast, windowId } from "#platform/windows/broadcast.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { chatStore, findSession } from "../session/chat-store.ts";
import { asChange, type ChatChange } from "./chat-changes.ts";
import { chatsToForget, followDeletedChats } from "./deleted-chats.ts";
import { loadMissedChats } from "./load-chats.ts";
import { openChats } from "./open-chats.ts";
import { followReplies, tellOwnReplies } from "./replies-elsewhere.ts";
import {
  chatsLoaded, countAsSaved, findUnsavedChanges, forgetDeletedChats, isOnlyStreaming, settleUnknown, takeOverSaved, takeOverUnsaved,
  withUnknownMessages,
} from "./saved-chats.ts";
import { savingTrouble } from "./saving-trouble.ts";
import { archiveChatChanges, saveChatSessions, withStoredFiles } from "./session-storage.ts";
import { forgetUnsaved, keepUnsaved, unsavedChanges, withoutSavedNotes, type UnsavedChanges } from "./unsaved-changes.ts";

/** What makes room, and needs more of the studio than the first screen does. */
const tidying = laterPart(async () => ({ ...(await import("./warm-window.ts")), ...(await import("./old-ledgers.ts")) }));

const soonMs = 50;
/** Browsers pass stored texts on to other windows with a delay. */
const passedOnMs = 250;
/** A crash may take the last seconds of a text that streams in. */
const whileStreamingMs = 3_000;
const retryMs = 5_000;
let noteNumber = 0;
/** Notes of other windows that are this one's to save. */
let takenOver: SavedNote[] = [];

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
    followDeletedChats(),
    onBroadcast("daravor_chats", ({ from, changes }) => {
      if (from === windowId) return;
      const saved = changes as unknown as ChatChange[];
      void chatsLoaded.then(() => takeOverSaved(saved)).then(() => followReplies(saved));
      setTimeout(() => storeAgain(changes.map(({ id }) => id)), passedOnMs);
    }, () => {
      tellOwnReplies();
      void chatsLoaded.then(loadMissedChats);
    }),
    runInMainWindow(() => {
      isMainWindow = true;
      let stop = () => {};
      void chatsLoaded.then(takeOverLastRun).then(() => {
        if (!isMainWindow) return;
        void takeOverClosed();
        stop = unsavedChanges.subscribe(() => void takeOverClosed());
      });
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
  addEventListener("beforeunload", askBeforeLoss);
  addEventListener("pagehide", saveAtEnd);
  return () => {
    for (const end of ends) end();
    removeEventListener("beforeunload", askBeforeLoss);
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

/** Lets the browser ask whether to close the window all the same, when that would lose something. */
function askBeforeLoss(event: Event): void {
  const changes = findUnsavedChanges();
  const isNoted = changes.length === 0 || noteUnsaved(changes);
  // Where the host has no room, the browser's notes don't reach the disk either. They do when the host is only gone.
  const isHostThere = getShellConnection()?.status.getState() !== "lost";
  const isDiskInTrouble = isHostThere && (savingTrouble.getState() ?? copyTrouble.getState()) !== null;
  if (!isNoted || isDiskInTrouble) event.preventDefault();
}

function saveAtEnd(): void {
  forgetDeletedChats();
  clearTimeout(timer);
  isWindowClosed = true;
  void save();
}

async function save(): Promise<void> {
  dueAt = Infinity;
  const changes = findUnsavedChanges();
  if (changes.length === 0) return rest();
  noteUnsaved(changes);
  if (isWaiting) return;

  isWaiting = true;
  const notes = [{ windowId, number: noteNumber }, ...takenOver];
  const { saved, unknownChats = [], missed = [], refusal = null } = await archiveChatChanges(changes, notes);
  isWaiting = false;
  savingTrouble.update(refusal);
  countAsSaved(saved);
  if (missed.length > 0) takeOverSaved(missed.map(withUnknownMessages));
  const isOtherArchive = settleUnknown(unknownChats, changes);
  if (saved.length > 0) sendBroadcast("daravor_chats", { from: windowId, changes: saved.map(withStoredFiles) });
  if (isOtherArchive) void loadMissedChats();
  if (unknownChats.length > 0) {
    planSave();
  } else if (saved.length < changes.length) {
    void tidying.use(({ makeRoom }) => makeRoom());
    saveWithin(retryMs);
  } else if (findUnsavedChanges().length > 0) {
    planSave();
  } else {
    rest();
  }
}

/** All is saved. */
function rest(): void {
  savingTrouble.update(null);
  takenOver = [];
  forgetUnsaved(windowId);
  if (!isMainWindow) return;
  void tidying.use(({ applyWarmWindow, archiveOldLedgers }) => {
    applyWarmWindow();
    archiveOldLedgers();
  });
}

/** Two windows that write to one chat at the same moment undo each other's work in the page's store. The main one puts it right. */
function storeAgain(chatIds: readonly string[]): void {
  if (isMainWindow) saveChatSessions(chatIds.map((id) => {
    const chat = findSession(id);
    return chat ? asChange(chat) : { id, isRemoved: true };
  }));
}

/** After a crash nothing tells that the windows are closed. */
async function takeOverLastRun(): Promise<void> {
  const left = unsavedChanges.getState().filter(({ id }) => id !== windowId);
  const unsaved = await withoutSavedNotes(left).catch(() => null);
  if (!unsaved) {
    await pause(retryMs);
    return takeOverLastRun();
  }
  await openChatsOf(unsaved);
  const isUnchanged = (note: UnsavedChanges) => unsavedChanges.getState().includes(note);
  takeOver(unsaved.filter(isUnchanged));
  forgetUnsaved(...left.filter(isUnchanged).map(({ id }) => id));
}

async function takeOverClosed(): Promise<void> {
  const left = () => unsavedChanges.getState().filter((note) => note.id !== windowId && note.isWindowClosed);
  const seen = left();
  await openChatsOf(seen);
  takeOver(left().filter((note) => seen.includes(note)));
}

/** Only beside what the archive has of them can be said how far a note had got. */
async function openChatsOf(notes: readonly UnsavedChanges[]): Promise<void> {
  const ids = new Set(notes.flatMap(({ changes }) => changes.flatMap(({ id, messages }) => (messages ? id : []))));
  if (ids.size > 0) await openChats(chatStore.getState().sessions.filter(({ id }) => ids.has(id)));
}

/** Goes on with what other windows have not saved. */
function takeOver(left: readonly UnsavedChanges[]): void {
  if (left.length === 0) return;
  takeOverUnsaved(left.flatMap(({ changes }) => changes));
  takenOver.push(...left.map(({ id, number }) => ({ windowId: id, number })));
  noteUnsaved(findUnsavedChanges(), left);
}

/** False when there was no room for all of it. */
function noteUnsaved(changes: ChatChange[], others: readonly UnsavedChanges[] = []): boolean {
  noteNumber += 1;
  return keepUnsaved({ id: windowId, number: noteNumber, changes, isWindowClosed }, others);
}
