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
/** What the owner was writing when he turned to another project. */
export const leftDraft: Observable<UnsentPrompt | null> = left;

/** Gives back what ends it. */
export function followGivenBack(): () => void {
  let shownId = chatStore.getState().activeSessionId;
  return chatStore.subscribe(({ activeSessionId }) => {
    const leftId = shownId;
    shownId = activeSessionId;
    if (leftId !== activeSessionId && areOfTwoProjects(leftId, activeSessionId)) leaveDraft(leftId);
    bringWithChat();
  });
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
  turnState.patch({ givenBack: [draft, ...turnState.getState().givenBack] });
  left.update(draft);
}

function areOfTwoProjects(leftId: string, nextId: string): boolean {
  const { projects } = projectHub.getState();
  const [chat, next] = [findSession(leftId), findSession(nextId)];
  const project = chat && projectOfChat(chat, projects);
  return project !== undefined && next !== undefined && projectOfChat(next, projects)?.id !== project.id;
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
