/*
 * Reads and changes the owner's notes on a council run, which live on the run's chat message in
 * the chat store. A missing message and one without notes both read as empty notes.
 */
import { chatStore, messagesIn } from "#conversation/session/chat-store.ts";
import type { CouncilNotes } from "#plans/council/council-types.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

/** The message that a run stands in. */
export interface CouncilPlace {
  sessionId: string;
  messageId: string;
}

/**
 * One shared object, so repeated reads return the same reference. It must not be changed in place.
 */
const nothingNoted: CouncilNotes = { rejectedFindingIds: [], ownerNote: "", followUps: [] };

export function useCouncilNotes(place: CouncilPlace): CouncilNotes {
  return useServiceState(chatStore, () => getCouncilNotes(place));
}

export function getCouncilNotes({ sessionId, messageId }: CouncilPlace): CouncilNotes {
  return messagesIn(sessionId).findLast(({ id }) => id === messageId)?.councilNotes ?? nothingNoted;
}

export function changeCouncilNotes(place: CouncilPlace, change: (notes: CouncilNotes) => Partial<CouncilNotes>): void {
  const notes = getCouncilNotes(place);
  // `change` returns only the fields it alters, and the others carry over.
  chatStore.patchMessage(place.sessionId, place.messageId, { councilNotes: { ...notes, ...change(notes) } });
}
