import { z } from "zod";
import { chatChangeSchema } from "#common/operations/chat-archive-operations.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import type { ChatMessage } from "../session/chat-types.ts";
import type { ChatChange } from "./chat-changes.ts";
import { withSmallAttachments } from "./session-storage.ts";

export interface UnsavedChanges {
  /** The window that made them. */
  id: string;
  changes: ChatChange[];
  isWindowClosed: boolean;
}

const unsavedSchema = z.object({ id: z.string(), changes: z.array(chatChangeSchema), isWindowClosed: z.boolean() });

/** What the archive hasn't taken yet, by window. It outlasts a closed window, a crash, and a shell that is gone. */
export const unsavedChanges = storedList<UnsavedChanges>({
  key: "daravor_unsaved_chats_v1",
  schema: unsavedSchema as unknown as z.ZodType<UnsavedChanges>,
  idOf: ({ id }) => id,
});

/** Notes all that a window has not saved, in place of its last note and of those that it took over. In a full store, as much as there is room for. */
export function keepUnsaved({ changes, ...window }: UnsavedChanges, takenOver: readonly UnsavedChanges[] = []): void {
  const replaced = new Set([window, ...takenOver].map(({ id }) => id));
  const keep = (kept: ChatChange[]) =>
    unsavedChanges.update((all) => [...all.filter(({ id }) => !replaced.has(id)), { ...window, changes: kept }]);
  if (!keep(changes) && !keep(changes.map(withSmallAttachments))) keep(changes.map(withLastWords));
}

export function forgetUnsaved(windowId: string): void {
  if (unsavedChanges.getState().some(({ id }) => id === windowId)) {
    unsavedChanges.update((all) => all.filter(({ id }) => id !== windowId));
  }
}

function withLastWords({ messages = [], ...change }: ChatChange): ChatChange {
  const lastWords = messages.slice(-12).map(({ attachments: _dropped, ...message }): ChatMessage => message);
  return { ...change, messages: lastWords };
}
