import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { pastedIn } from "#conversation/session/others-words.ts";
import { pastesHere } from "#conversation/session/pastes-here.ts";
import { isPanelWindow, isStudioOpen } from "#platform/windows/main-window.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

export interface PanelPrompt {
  /** What of the prompt the owner has typed or chosen with his own hand. The rest never counts as his wish. */
  ownersWords: string;
  /** They stand in a field, and not on a button. */
  hasTyped?: boolean;
  /** Shown in the chat in place of the prompt. */
  label?: string;
  /** It isn't about the section that he has chosen: that section's lock and folder don't hold for it. */
  isAboutWholeProject?: boolean;
  /** The chat that was on screen as the owner clicked, where something had to be done before: he may have gone on to another. */
  sessionId?: string;
  /** Only beside the chat: a window of its own sends none. */
  attachments?: readonly ChatAttachment[];
}

/** False where nobody took the prompt. */
export type SendPanelPrompt = (prompt: string, about: PanelPrompt) => Promise<boolean>;

/** Sends what a panel has written to the chat on screen; from a window of its own, to the main window's. */
export const sendPanelPrompt: SendPanelPrompt = async (prompt, { ownersWords, hasTyped, label, isAboutWholeProject, sessionId, attachments }) => {
  const text = prompt.trim();
  if (!text) return false;
  if (isPanelWindow()) {
    if (!(await isStudioOpen())) {
      showToast("Open the studio's own window first. Its chat takes this.", { tone: "failed" });
      return false;
    }
    sendBroadcast("daravor_workspace_bridge", { type: "daravor_workspace_prompt", prompt: text, ownersWords, pastes: pastedIn(ownersWords, pastesHere()), hasTyped, label, isAboutWholeProject, projectPath: projectOnScreen()?.path });
    return true;
  }
  void sendChatMessage(text, attachments, { ownersWords, hasTyped, isFromPanel: true, isAboutWholeProject, ...(sessionId && { sessionId }), ...(label && { compactDisplayLabel: label }) });
  return true;
};
