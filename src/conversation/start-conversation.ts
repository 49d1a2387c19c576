import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { startXrayMode } from "./limits/xray-mode.ts";
import { startChatSaving } from "./saving/chat-saving.ts";
import { loadChats } from "./saving/load-chats.ts";
import { chatsLoaded } from "./saving/saved-chats.ts";
import { chatStore } from "./session/chat-store.ts";
import type { ChatSession } from "./session/chat-types.ts";

/** Then the owner can work without an archive that doesn't answer; its chats appear when it does. */
const patienceMs = 10_000;

/** Fetches the stored chats, and saves what becomes of them. Gives back what ends that. */
export function startConversation(): () => void {
  const endXrayMode = startXrayMode();
  const endSaving = startChatSaving();
  void chatsLoaded.then(skipOnboarding);
  chatStore.beginLoading();
  setTimeout(chatStore.endLoading, patienceMs);
  void loadChats();
  return () => {
    endXrayMode();
    endSaving();
  };
}

/** Whoever has chats has been here before. */
function skipOnboarding(chats: readonly ChatSession[]): void {
  if (chats.length === 0 || loadSettings().hasCompletedOnboarding) return;
  void updateSettings((settings) => ({ ...settings, hasCompletedOnboarding: true }));
}
