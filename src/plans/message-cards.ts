import { openChat } from "#conversation/saving/open-chats.ts";
import { chatStore, findSession, messagesIn } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";

type CardKind = "planArtifacts" | "architectReviews";
type CardOf<Kind extends CardKind> = NonNullable<ChatMessage[Kind]>[number];

interface CardPlace {
  sessionId: string;
  messageId: string;
}

/** At once where the chat's messages are here, else as soon as they are. */
export function inOpenChat(sessionId: string, change: () => void): void {
  const chat = findSession(sessionId);
  if (chat && !chat.messages) void openChat(chat).then(change);
  else change();
}

/** Where a new card belongs: under the newest reply of the chat. */
export function newestReplyIn(sessionId: string): CardPlace | undefined {
  const reply = messagesIn(sessionId).findLast(({ role }) => role === "assistant");
  return reply && { sessionId, messageId: reply.id };
}

/** Behind the others of its message. Those of its chat that `isOlder` picks out make way for it. */
export function addCard<Kind extends CardKind>(
  kind: Kind, place: CardPlace, card: CardOf<Kind>, isOlder: (other: CardOf<Kind>) => boolean = () => false,
): void {
  putCards(kind, placesOfCards(kind, isOlder).filter(({ sessionId }) => sessionId === place.sessionId), (other) => (isOlder(other) ? [] : [other]));
  chatStore.patchMessage(place.sessionId, place.messageId, { [kind]: [...cardsAt(kind, place), card] });
}

function cardsAt<Kind extends CardKind>(kind: Kind, { sessionId, messageId }: CardPlace): readonly CardOf<Kind>[] {
  return messagesIn(sessionId).find(({ id }) => id === messageId)?.[kind] ?? [];
}

/** Where in open chats the cards stand that are meant. */
export function placesOfCards<Kind extends CardKind>(kind: Kind, isMeant: (card: CardOf<Kind>) => boolean): CardPlace[] {
  return chatStore.getState().sessions.flatMap(({ id: sessionId }) => messagesIn(sessionId).flatMap((message) => {
    const cards: readonly CardOf<Kind>[] = message[kind] ?? [];
    return cards.some(isMeant) ? { sessionId, messageId: message.id } : [];
  }));
}

/** Puts other cards in the place of those that are meant, in whichever open chats they stand. Gives back where that was. */
export function replaceCards<Kind extends CardKind>(
  kind: Kind, isMeant: (card: CardOf<Kind>) => boolean, replacement: readonly CardOf<Kind>[],
): CardPlace[] {
  const places = placesOfCards(kind, isMeant);
  putCards(kind, places, (card) => (isMeant(card) ? replacement : [card]));
  return places;
}

function putCards<Kind extends CardKind>(kind: Kind, places: readonly CardPlace[], cardsFor: (card: CardOf<Kind>) => readonly CardOf<Kind>[]): void {
  for (const place of places) {
    const changed = cardsAt(kind, place).flatMap(cardsFor);
    chatStore.patchMessage(place.sessionId, place.messageId, { [kind]: changed.length > 0 ? changed : undefined });
  }
}
