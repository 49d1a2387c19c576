import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";

/** Twenty chats called "New Chat" are not to be told apart: the first prompt gives its chat a name. */
export function nameChat(sessionId: string, prompt: string): void {
  const words = oneLine(hideSpokenSecrets(prompt));
  if (!words || !findSession(sessionId)?.isUntitled) return;
  const title = shorten(words, 60);
  chatStore.updateSession(sessionId, (session) => ({ ...session, title, isUntitled: false }));
}
