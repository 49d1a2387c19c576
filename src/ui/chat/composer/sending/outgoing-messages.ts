import type { DraftContent } from "#conversation/session/composer-draft.ts";
import { laterPart } from "#platform/later-part.ts";
import { observable } from "#platform/state/observable.ts";

/** A message that left the text field, while the context that goes with it is still being read. */
export interface OutgoingMessage extends DraftContent {
  id: string;
  sessionId: string;
  /** As the chat will show it. */
  label: string;
}

const givingBack = laterPart(() => import("#turn/give-back.ts"));

export const outgoingMessages = observable<readonly OutgoingMessage[]>([]);

/** The owner has stopped all: what is on its way doesn't begin anew. */
export function takeBackOutgoingMessages(): void {
  const messages = outgoingMessages.getState();
  outgoingMessages.update([]);
  // Each goes in front of those that are there already.
  void givingBack.use(({ giveBack }) => {
    for (const { sessionId, text, pills, pastes, attachments } of messages.toReversed()) giveBack({ sessionId, text, attachments, options: { composed: { text, pills, pastes } } });
  });
}
