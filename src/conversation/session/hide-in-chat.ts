import { withoutPassword } from "#common/vault/typed-passwords.ts";
import { chatStore } from "./chat-store.ts";

/** For what now lies in the vault: else it would stand in the stored chat, and leave with each later request. The turn at work still knows it. */
export function hideInChat(sessionId: string, password: string): void {
  const hide = (text: string) => withoutPassword(text, password);
  chatStore.updateMessages(sessionId, (messages) => messages.map((message) => {
    const { content, ownersWords, pasted } = message;
    const isIn = `${content}\n${ownersWords ?? ""}`.includes(password);
    return isIn ? { ...message, content: hide(content), ...(ownersWords !== undefined && { ownersWords: hide(ownersWords) }), ...(pasted && { pasted: pasted.map(hide) }) } : message;
  }));
}
