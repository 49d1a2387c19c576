import { chatsToForget } from "#conversation/saving/deleted-chats.ts";
import { goneChats } from "#conversation/session/chat-fact.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { returnToComposer, takeDraft } from "#conversation/session/composer-draft.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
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

const left = observable<UnsentPrompt | null>(null);
/** What the owner was writing when he turned to another project or bot, or from one chat without a project to the next. */
export const leftDraft: Observable<UnsentPrompt | null> = left;

/** Gives back what ends it. */
export function followGivenBack(): () => void {
  let shownId = chatStore.getState().activeSessionId;
  const stops = [
    chatStore.subscribe(({ activeSessionId }) => {
      const leftId = shownId;
      shownId = activeSessionId;
      if (!sharesDraft(leftId, activeSessionId)) leaveDraft(leftId);
      bringWithChat();
    }),
    goneChats.subscribe((chatIds) => {
      const { givenBack } = turnState.getState();
      const kept = givenBack.filter(({ sessionId }) => !chatIds.includes(sessionId));
      if (kept.length < givenBack.length) turnState.patch({ givenBack: kept });
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

/** He wants to go on with it where he is now. */
export function bringHere(prompt: UnsentPrompt): void {
  const { givenBack } = turnState.getState();
  if (!givenBack.includes(prompt)) return;
  turnState.patch({ givenBack: givenBack.filter((other) => other !== prompt) });
  returnToComposer([{ ...prompt, ...prompt.options.composed }]);
}

/** It waits in its chat, as what he gets back does. */
function leaveDraft(sessionId: string): void {
  const { text, pills, pastes, attachments } = takeDraft();
  if (!text.trim() && pills.length + attachments.length === 0) return;
  const draft = { sessionId, text, attachments, options: { composed: { text, pills, pastes } } };
  turnState.patch({ givenBack: [...turnState.getState().givenBack, draft] });
  left.update(draft);
}

/**
 * Whether what he has begun to write in one chat goes along to the other. Two chats of one bot are about the same company only
 * where they have the same project: without one, nothing tells.
 */
export function sharesDraft(leftId: string, nextId: string): boolean {
  const [chat, next] = [findSession(leftId), findSession(nextId)];
  if (leftId === nextId || !chat || !next) return true;
  const { projects } = projectHub.getState();
  const project = projectOfChat(chat, projects);
  return project !== undefined && projectOfChat(next, projects)?.id === project.id && next.botId === chat.botId;
}

function bringWithChat(): void {
  const { activeSessionId, isLoading } = chatStore.getState();
  const { givenBack } = turnState.getState();
  // What was written in a deleted chat comes back with it.
  const isGone = (sessionId: string) => !findSession(sessionId) && !chatsToForget.getState().includes(sessionId);
  const isHere = ({ sessionId }: UnsentPrompt) => sessionId === activeSessionId || isGone(sessionId);
  const here = isLoading ? [] : givenBack.filter(isHere);
  if (here.length === 0) return;
  turnState.patch({ givenBack: givenBack.filter((prompt) => !isHere(prompt)) });
  returnToComposer(here.map((prompt) => ({ ...prompt, ...prompt.options.composed })));
}
