import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { findChatOfWords } from "#agent/ide-bridge/words-in-chat.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { chatForFolder } from "#turn/sessions/chat-for-folder.ts";
import type { DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { personaId } from "#workbench/platforms/platform-persona.ts";
import { platformVoiceAnnouncer } from "#workbench/platforms/platform-voice-announcer.ts";

/** Where a program has left word, the owner answers in the chat of the company that it is about. */
export function openChatOfNews({ id }: DirectPlatform): void {
  if (!platformVoiceAnnouncer.getState().alerts[personaId(id)]) return;
  const news = dockedBrowserAgent.bridgeMessages.find(({ sender }) => sender === id);
  if (news) chatStore.setActiveSession(findChatOfWords(news.inReplyToId ?? "")?.id ?? chatForFolder(news.projectPath));
}
