import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { returnToComposer } from "#conversation/session/composer-draft.ts";
import { turnState, type UnsentPrompt } from "./turn-state.ts";

/**
 * The owner gets back what nobody has answered, to change it or to send it again. Beside another chat, an order would go to the
 * wrong company: then it comes with its own.
 */
export function giveBack(prompt: Omit<UnsentPrompt, "sessionId"> & { sessionId?: string }): void {
  const { options, attachments, text, sessionId = options.sessionId ?? "" } = prompt;
  turnState.patch({ givenBack: [{ text, attachments, options, sessionId }, ...turnState.getState().givenBack] });
  bringWithChat();
}

/** Gives back what ends it. */
export function followGivenBack(): () => void {
  return chatStore.subscribe(bringWithChat);
}

function bringWithChat(): void {
  const { activeSessionId, isLoading } = chatStore.getState();
  const { givenBack } = turnState.getState();
  const isHere = ({ sessionId }: UnsentPrompt) => sessionId === activeSessionId || !findSession(sessionId);
  const here = isLoading ? [] : givenBack.filter(isHere);
  if (here.length === 0) return;
  turnState.patch({ givenBack: givenBack.filter((prompt) => !isHere(prompt)) });
  returnToComposer(here.map((prompt) => ({ ...prompt, ...prompt.options.composed })));
}
