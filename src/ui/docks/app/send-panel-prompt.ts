import type { ChatAttachment } from "#conversation/session/chat-attachment.ts";
import { isPopout } from "#platform/windows/main-window.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";

export interface PanelPrompt {
  /** What of the prompt the owner has typed or chosen with his own hand. The rest never counts as his wish. */
  ownersWords: string;
  /** Shown in the chat in place of the prompt. */
  label?: string;
  /** It isn't about the section that he has chosen: that section's lock and folder don't hold for it. */
  isAboutWholeProject?: boolean;
  /** Only beside the chat: a window of its own sends none. */
  attachments?: readonly ChatAttachment[];
}

export type SendPanelPrompt = (prompt: string, about: PanelPrompt) => void;

/** Sends what a panel has written to the chat on screen; from a window of its own, to the main window's. */
export const sendPanelPrompt: SendPanelPrompt = (prompt, { ownersWords, label, isAboutWholeProject, attachments }) => {
  const text = prompt.trim();
  if (!text) return;
  if (isPopout()) {
    sendBroadcast("daravor_workspace_bridge", { type: "daravor_workspace_prompt", prompt: text, ownersWords, label, isAboutWholeProject });
    return;
  }
  void sendChatMessage(text, attachments, { ownersWords, isFromPanel: true, isAboutWholeProject, ...(label && { compactDisplayLabel: label }) });
};
