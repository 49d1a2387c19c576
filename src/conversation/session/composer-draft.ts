import { observable, type Observable } from "#platform/state/observable.ts";
import type { ChatAttachment } from "./chat-attachment.ts";

/** What the owner has not sent yet. It stays when another chat is opened. */
export interface ComposerDraft {
  text: string;
  attachments: readonly ChatAttachment[];
  /** Files that become attachments in a moment. */
  filesBeingRead: number;
}

const draft = observable<ComposerDraft>({ text: "", attachments: [], filesBeingRead: 0 });
export const composerDraft: Observable<ComposerDraft> = draft;

export function changeDraft(change: (current: ComposerDraft) => Partial<ComposerDraft>): void {
  draft.update((current) => ({ ...current, ...change(current) }));
}

/** Takes the draft away to send it. Files that are still being read stay for the next message. */
export function takeDraft(): Pick<ComposerDraft, "text" | "attachments"> {
  const { text, attachments } = draft.getState();
  changeDraft(() => ({ text: "", attachments: [] }));
  return { text, attachments };
}

/** Gives prompts that were never sent back to the owner, ahead of what is typed meanwhile. */
export function returnToComposer(prompts: readonly Pick<ComposerDraft, "text" | "attachments">[]): void {
  changeDraft(({ text, attachments }) => ({
    text: [...prompts.map((prompt) => prompt.text), text].filter((part) => part.trim()).join("\n\n"),
    attachments: [...prompts.flatMap((prompt) => prompt.attachments), ...attachments],
  }));
}
