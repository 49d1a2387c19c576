import { z } from "zod";
import { chatChangeSchema } from "#common/operations/chat-archive-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { storedList } from "#platform/storage/stored-list.ts";
import type { ChatMessage } from "../session/chat-types.ts";
import type { ChatChange } from "./chat-changes.ts";
import { withSmallAttachments } from "./session-storage.ts";

export interface UnsavedChanges {
  /** The window that made them. */
  id: string;
  /** Each note of a window has a higher one than its last. */
  number: number;
  changes: ChatChange[];
  isWindowClosed: boolean;
}

const unsavedSchema = z.object({ id: z.string(), number: z.number().default(0), changes: z.array(chatChangeSchema), isWindowClosed: z.boolean() });

/** What the archive hasn't taken yet, by window. It outlasts a closed window, a crash, and a shell that is gone. */
export const unsavedChanges = storedList<UnsavedChanges>({
  key: "daravor_unsaved_chats_v1",
  schema: unsavedSchema as unknown as z.ZodType<UnsavedChanges>,
  idOf: ({ id }) => id,
});

/** Notes all that a window has not saved, in place of its last note and of others that it took over. In a full store, as much as there is room for: then the answer is false. */
export function keepUnsaved({ changes, ...window }: UnsavedChanges, others: readonly UnsavedChanges[] = []): boolean {
  const replaced = new Set([window, ...others].map(({ id }) => id));
  const keep = (kept: ChatChange[]) =>
    unsavedChanges.update((all) => [...all.filter(({ id }) => !replaced.has(id)), { ...window, changes: kept }]);
  const isWhole = keep(changes);
  if (!isWhole && !keep(changes.map(withSmallAttachments))) keep(changes.map(withLastWords));
  return isWhole;
}

export function forgetUnsaved(...windowIds: readonly string[]): void {
  if (unsavedChanges.getState().some(({ id }) => windowIds.includes(id))) {
    unsavedChanges.update((all) => all.filter(({ id }) => !windowIds.includes(id)));
  }
}

/**
 * Those that the shell's archive doesn't have yet. The page's store reaches the disk about once a minute, so that after
 * a crash a note is back whose changes were saved, and followed by others, long ago.
 */
export async function withoutSavedNotes(notes: readonly UnsavedChanges[]): Promise<readonly UnsavedChanges[]> {
  const find = getShellBridge()?.chatArchiveFindSavedNotes;
  if (!find || notes.length === 0) return notes;
  const saved = new Map((await find(notes.map(({ id }) => id))).map(({ windowId, number }) => [windowId, number]));
  return notes.filter(({ id, number }) => number > (saved.get(id) ?? -1));
}

function withLastWords({ messages = [], ...change }: ChatChange): ChatChange {
  const lastWords = messages.slice(-12).map(({ attachments: _dropped, ...message }): ChatMessage => message);
  return { ...change, messages: lastWords };
}
