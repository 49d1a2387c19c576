import { shorten } from "#common/text/shorten.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { bringHere, leftDraft } from "#turn/give-back.ts";
import { removeToast, showToast, toasts } from "../../kit/overlays/show-toast.ts";
import { titleOf } from "../sidebar/chat-entries.ts";

const longestTitle = 40;

/** Else he would look for what he has typed. Gives back what ends that. */
export function tellOfLeftDrafts(): () => void {
  let toldOf = { sessionId: "", toastId: 0 };
  const isBack = chatStore.subscribe(({ activeSessionId }) => void (activeSessionId === toldOf.sessionId && removeToast(toldOf.toastId)));
  const isLeft = leftDraft.subscribe((draft) => {
    const chat = draft && findSession(draft.sessionId);
    if (!chat) return;
    removeToast(toldOf.toastId);
    // In two companies, he may begin a chat with the same question.
    const isNameOfTwo = chatStore.getState().sessions.some(({ id, title }) => title === chat.title && id !== chat.id);
    const project = isNameOfTwo && projectOfChat(chat, projectHub.getState().projects);
    const text = `What you were writing waits in “${shorten(titleOf(chat), longestTitle)}”${project ? ` of ${project.name}` : ""}`;
    showToast(text, { undo: () => bringHere(draft), undoLabel: "Bring it here" });
    toldOf = { sessionId: chat.id, toastId: toasts.getState().at(-1)?.id ?? 0 };
  });
  return () => [isBack, isLeft].forEach((stop) => stop());
}
