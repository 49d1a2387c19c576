import { observable } from "#platform/state/observable.ts";
import { goneChats } from "../session/chat-fact.ts";
import { chatStore } from "../session/chat-store.ts";

/** Chats that are off the list but may come back: until then the archive keeps them, with all that only it has. */
export const chatsToForget = observable<readonly string[]>([]);

/** The chats that are on the list or may come back, as they were last looked through. */
let known: readonly string[] = [];

/** Tells of each chat that is gone for good, whichever window has deleted it. Gives back what ends that. */
export function followDeletedChats(): () => void {
  // A turn that ends with its chat still needs what belongs to it.
  const tellSoon = () => queueMicrotask(tellOfGone);
  const ends = [chatStore.subscribe(tellSoon), chatsToForget.subscribe(tellSoon)];
  tellSoon();
  return () => ends.forEach((end) => end());
}

function tellOfGone(): void {
  const present = [...chatsToForget.getState(), ...chatStore.getState().sessions.map(({ id }) => id)];
  // Looked through with every word that streams in.
  if (present.length === known.length && present.every((id, index) => id === known[index])) return;
  const ids = new Set(present);
  const gone = known.filter((id) => !ids.has(id));
  known = present;
  if (gone.length > 0) goneChats.update(gone);
}

/** The archive has lost them, which isn't the owner's wish: with another copy of it, they may be back. */
export function countAsLost(chatIds: readonly string[]): void {
  known = known.filter((id) => !chatIds.includes(id));
}
