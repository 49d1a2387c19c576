import { z } from "zod";
import { entriesOf } from "#common/stored/entries.ts";
import type { ClosedChat } from "#conversation/session/chat-types.ts";
import { nameChatFromHere } from "#devices/fleet/remote/chat-names.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { ListedChatOfHome, PhoneMission } from "./phone-mission.ts";

const mostKnown = 500;

/** The computer's chats that were opened here: one that the owner has deleted since stays away. */
const opened = storedRecord<readonly string[]>({ key: "daravor_chats_opened_from_home_v1", schema: entriesOf(z.string()), initial: [] });

export function noteOpened(idAtHome: string): void {
  opened.update((ids) => (ids.includes(idAtHome) ? ids : [...ids.slice(1 - mostKnown), idAtHome]));
}

export function findChatToOpen(mission: PhoneMission | null, idHere: string): ListedChatOfHome | undefined {
  return mission?.chats.find(({ id }) => nameChatFromHere(id) === idHere);
}

/** On a phone: the chats that its owner has begun at his computer, as its own list shows them. What was said in them comes as he opens one. */
export function listChatsToOpen(mission: PhoneMission | null): readonly ClosedChat[] {
  const known = opened.getState();
  return (mission?.chats ?? []).flatMap(({ id, title, botId, companyName, updatedAt }) => (
    known.includes(id) ? [] : { id: nameChatFromHere(id), title, botId, companyName, createdAt: updatedAt, updatedAt, provider: "", model: "" }
  ));
}
