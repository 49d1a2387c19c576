import { shorten } from "#common/text/shorten.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { bringHere, leftDraft } from "#turn/give-back.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

const longestTitle = 40;

/** Else he would look for what he has typed. Gives back what ends that. */
export function tellOfLeftDrafts(): () => void {
  return leftDraft.subscribe((draft) => {
    const chat = draft && findSession(draft.sessionId);
    if (chat) showToast(`What you were writing waits in “${shorten(chat.title, longestTitle)}”`, { undo: () => bringHere(draft) });
  });
}
