import { z } from "zod";
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const changeSchema = z.object({ title: z.string().optional(), deletedAt: z.number().optional() });
type ListChange = z.infer<typeof changeSchema>;

const mostKept = 500;
/** So long, the window in which a chat was deleted mostly still offers to bring it back. */
const mayComeBackMs = 20_000;

/** What the owner has changed in his list of chats, by their ids. His computer and his phone tell each other of it. */
export const listChanges = storedRecord<Readonly<Record<string, ListChange>>>({ key: "daravor_chat_list_changes_v1", schema: entriesByName(changeSchema), initial: {} });

export function noteListChange(chatId: string, change: ListChange): void {
  listChanges.update(({ [chatId]: before, ...others }) => Object.fromEntries([...Object.entries(others).slice(1 - mostKept), [chatId, { ...before, ...change }]]));
}

export function isDeletedForGood(chatId: string): boolean {
  const { deletedAt } = listChanges.getState()[chatId] ?? {};
  return deletedAt !== undefined && Date.now() - deletedAt > mayComeBackMs;
}
