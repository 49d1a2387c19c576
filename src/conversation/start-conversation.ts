import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { startChatSaving } from "./saving/chat-saving.ts";
import { loadChats } from "./saving/load-chats.ts";
import { openChatOnScreen } from "./saving/open-chats.ts";
import { chatsLoaded } from "./saving/saved-chats.ts";
import { chatStore } from "./session/chat-store.ts";
import type { ListedChat } from "./session/chat-types.ts";

/** Then the owner can work without an archive that doesn't answer; its chats appear when it does. */
const firstChatsPatienceMs = 10_000;

/** Fetches the stored chats, and saves what becomes of them. Gives back what ends that. */
export function startConversation(): () => void {
  const endSaving = startChatSaving();
  void chatsLoaded.then(skipOnboarding);
  chatStore.beginLoading();
  setTimeout(chatStore.endLoading, firstChatsPatienceMs);
  void loadChats();
  const endOpening = openChatOnScreen();
  return () => {
    endOpening();
    endSaving();
  };
}

/** Whoever has chats has been here before. */
function skipOnboarding(chats: readonly ListedChat[]): void {
  if (chats.length === 0 || loadSettings().hasCompletedOnboarding) return;
  void updateSettings((settings) => ({ ...settings, hasCompletedOnboarding: true }));
}
