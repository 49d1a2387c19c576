import { shorten } from "#common/text/shorten.ts";
import { deleteChatSession, type DeletedChat } from "#turn/sessions/manage-chats.ts";
import { removeToast, showToast, toasts } from "../../kit/overlays/show-toast.ts";
import { untitled } from "./chat-entries.ts";

const longestTitle = 40;

/** What the toast on screen brings back: all that was deleted since the first of them. */
let deleted: readonly DeletedChat[] = [];

export function deleteConversation(sessionId: string): void {
  const chat = deleteChatSession(sessionId);
  if (!chat) return;
  if (deleted.length === 0) forgetWhenToastGoes();
  deleted = [...deleted, chat];
  const earlier = shownToast();
  const what = deleted.length > 1 ? `${deleted.length} conversations` : `“${shorten(chat.title.trim() || untitled, longestTitle)}”`;
  showToast(`Deleted ${what}`, { undo: restoreDeleted });
  if (earlier) removeToast(earlier.id);
}

/** As the toast's button does it. */
export function undoDeletion(): void {
  restoreDeleted();
  const toast = shownToast();
  if (toast) removeToast(toast.id);
}

function restoreDeleted(): void {
  for (const chat of takeDeleted().toReversed()) chat.restore();
}

function forgetWhenToastGoes(): void {
  const stop = toasts.subscribe(() => {
    if (shownToast()) return;
    stop();
    // The toast closes a moment before its button does what it says.
    queueMicrotask(() => {
      for (const chat of takeDeleted()) chat.forget();
    });
  });
}

function takeDeleted(): readonly DeletedChat[] {
  const chats = deleted;
  deleted = [];
  return chats;
}

function shownToast() {
  return toasts.getState().find(({ undo }) => undo === restoreDeleted);
}
