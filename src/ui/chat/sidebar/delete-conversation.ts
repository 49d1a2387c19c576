import { deleteChatSession, type DeletedChat } from "#turn/sessions/manage-chats.ts";
import { removeToast, showToast, toasts } from "../../kit/overlays/show-toast.ts";
import { untitled } from "./listed-chats.ts";

const longestTitle = 40;

/** What the toast on screen brings back: all that was deleted since the first of them. */
let deleted: readonly DeletedChat[] = [];
let undo: (() => void) | undefined;

export function deleteConversation(sessionId: string): void {
  const chat = deleteChatSession(sessionId);
  if (!chat) return;
  const earlier = undo;
  const chats = [...deleted, chat];
  deleted = chats;
  const restore = () => {
    if (deleted !== chats) return;
    deleted = [];
    for (const each of chats.toReversed()) each.restore();
  };
  undo = restore;
  showToast(chats.length > 1 ? `Deleted ${chats.length} conversations` : `Deleted “${shorten(chat.title)}”`, { undo: restore });
  closeToast(earlier);

  const stop = toasts.subscribe((shown) => {
    if (shown.some((toast) => toast.undo === restore)) return;
    stop();
    // The toast closes a moment before its button does what it says.
    queueMicrotask(() => {
      if (deleted !== chats) return;
      deleted = [];
      for (const each of chats) each.forget();
    });
  });
}

/** As the toast's button does it. */
export function undoDeletion(): void {
  undo?.();
  closeToast(undo);
}

function closeToast(restore: (() => void) | undefined): void {
  const toast = toasts.getState().find((shown) => shown.undo === restore);
  if (restore && toast) removeToast(toast.id);
}

function shorten(title: string): string {
  const name = title.trim() || untitled;
  return name.length > longestTitle ? `${name.slice(0, longestTitle).trimEnd()}…` : name;
}
