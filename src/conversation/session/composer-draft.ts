import { observable, type Observable } from "#platform/state/observable.ts";
import type { ChatAttachment } from "./chat-attachment.ts";
import type { ContextPill } from "./context-pill.ts";

/** What the owner has not sent yet. It stays when another chat is opened. */
export interface DraftContent {
  text: string;
  attachments: readonly ChatAttachment[];
  pills: readonly ContextPill[];
}

const draft = observable<DraftContent>({ text: "", attachments: [], pills: [] });
export const composerDraft: Observable<DraftContent> = draft;

export function changeDraft(change: (current: DraftContent) => Partial<DraftContent>): void {
  draft.update((current) => ({ ...current, ...change(current) }));
}

/** Takes the draft away to send it. Files that are still being read stay for the next message. */
export function takeDraft(): DraftContent {
  const taken = draft.getState();
  draft.update({ text: "", attachments: [], pills: [] });
  return taken;
}

/** Gives prompts that were never sent back to the owner, ahead of what is typed meanwhile. */
export function returnToComposer(prompts: readonly (Omit<DraftContent, "pills"> & Partial<DraftContent>)[]): void {
  changeDraft(({ text, attachments, pills }) => {
    const allPills = [...prompts.flatMap((prompt) => prompt.pills ?? []), ...pills];
    return {
      text: [...prompts.map((prompt) => prompt.text), text].filter((part) => part.trim()).join("\n\n"),
      attachments: [...prompts.flatMap((prompt) => prompt.attachments), ...attachments],
      pills: allPills.filter(({ token }, index) => allPills.findIndex((other) => other.token === token) === index),
    };
  });
}
