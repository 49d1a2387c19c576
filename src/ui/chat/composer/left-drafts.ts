import { shorten } from "#common/text/shorten.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { bringHere, leftDraft } from "#turn/give-back.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

const longestTitle = 40;

/** Else he would look for what he has typed. Gives back what ends that. */
export function tellOfLeftDrafts(): () => void {
  return leftDraft.subscribe((draft) => {
    const chat = draft && findSession(draft.sessionId);
    if (!chat) return;
    // In two companies, he may begin a chat with the same question.
    const isNameOfTwo = chatStore.getState().sessions.some(({ id, title }) => title === chat.title && id !== chat.id);
    const project = isNameOfTwo && projectOfChat(chat, projectHub.getState().projects);
    showToast(`What you were writing waits in “${shorten(chat.title, longestTitle)}”${project ? ` of ${project.name}` : ""}`, { undo: () => bringHere(draft) });
  });
}
