import { observable, type Observable } from "#platform/state/observable.ts";
import type { ChatAttachment } from "./chat-attachment.ts";
import type { ContextPill } from "./context-pill.ts";
import { pastedIn } from "./others-words.ts";

/** What the owner has not sent yet. It goes along to another chat of the same project and bot. */
export interface DraftContent {
  text: string;
  attachments: readonly ChatAttachment[];
  pills: readonly ContextPill[];
  /** Texts that he has pasted into it, of which he may have changed something since. */
  pastes?: readonly string[];
}

const emptyDraft: DraftContent = { text: "", attachments: [], pills: [] };
const draft = observable(emptyDraft);
export const composerDraft: Observable<DraftContent> = draft;

export function changeDraft(change: (current: DraftContent) => Partial<DraftContent>): void {
  draft.update((current) => ({ ...current, ...change(current) }));
}

/** What he has last taken out of the draft, and what of that he had pasted into it. */
let moved: { text: string; pastes: readonly string[] } = { text: "", pastes: [] };

/** To be called before he cuts, copies or drags what he has selected in the draft's field. */
export function noteMoved({ value, selectionStart, selectionEnd }: HTMLTextAreaElement): void {
  const text = value.slice(selectionStart, selectionEnd);
  const { pastes = [] } = draft.getState();
  if (text) moved = { text, pastes: pastes.some((paste) => paste.includes(text)) ? [text] : pastedIn(text, pastes) };
}

/** To be called with each text that he pastes or drops there. What he has only moved within it stays his own. */
export function notePaste(pasted: string): void {
  const text = pasted.replace(/\r\n?/g, "\n");
  const added = text === moved.text ? moved.pastes : [text];
  if (text.trim() && added.length > 0) changeDraft(({ pastes = [] }) => ({ pastes: [...pastes, ...added] }));
}

/** What the owner has said goes on after what he has typed. */
export function addSpokenWords(words: string): void {
  changeDraft(({ text }) => ({ text: `${text.trim()} ${words}`.trim() }));
}

/** Takes the draft away to send it. Files that are still being read stay for the next message. */
export function takeDraft(): DraftContent {
  const taken = draft.getState();
  draft.update(emptyDraft);
  return taken;
}

/** Gives prompts that were never sent back to the owner, ahead of what is typed meanwhile. */
export function returnToComposer(prompts: readonly Partial<DraftContent>[]): void {
  changeDraft((current) => {
    const parts = [...prompts, current];
    const allPills = parts.flatMap(({ pills = [] }) => pills);
    return {
      text: parts.map(({ text = "" }) => text).filter((text) => text.trim()).join("\n\n"),
      pastes: parts.flatMap(({ pastes = [] }) => pastes),
      attachments: parts.flatMap(({ attachments = [] }) => attachments),
      pills: allPills.filter(({ token }, index) => allPills.findIndex((other) => other.token === token) === index),
    };
  });
}
