import { composerDraft, returnToComposer } from "#conversation/session/composer-draft.ts";
import { isOwnersPrompt } from "#turn/send-chat-options.ts";
import { turnState } from "#turn/turn-state.ts";

const key = "daravor_composer_draft_v1";
let stored = "";

/** What the owner typed and nobody has read yet outlasts a reload, in this window. Gives back what ends that. */
export function keepDraft(): () => void {
  stored = read();
  if (stored && !unreadText()) returnToComposer([{ text: stored, attachments: [] }]);
  const stops = [composerDraft.subscribe(store), turnState.subscribe(store)];
  return () => stops.forEach((stop) => stop());
}

function store(): void {
  const text = unreadText();
  if (text === stored) return;
  stored = text;
  try {
    sessionStorage.setItem(key, text);
  } catch {
    // Full or forbidden: then it lasts as long as the page.
  }
}

function read(): string {
  try {
    return sessionStorage.getItem(key) ?? "";
  } catch {
    return "";
  }
}

function unreadText(): string {
  const waiting = turnState.getState().waitingPrompts.filter(({ options }) => isOwnersPrompt(options));
  return [...waiting, composerDraft.getState()].map(({ text }) => text).filter(Boolean).join("\n\n");
}
