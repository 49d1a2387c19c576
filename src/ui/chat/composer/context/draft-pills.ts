/*
 * Adds and removes the context pills of the draft.
 */
import { changeDraft } from "#conversation/session/composer-draft.ts";
import type { ContextPill } from "#conversation/session/context-pill.ts";
import type { ComposerSuggestion } from "../suggestions/composer-token.ts";

export function attachMention({ id, category, token, title, payload }: ComposerSuggestion): void {
  // Suggestions without a category have no pill to become.
  if (!category) return;
  const pill: ContextPill = { id, category, token, label: title, value: payload || token };
  // The token decides what is a duplicate, not the id: a second mention of the same token changes
  // nothing. An empty payload falls back to the token as the value.
  changeDraft(({ pills }) => (pills.some((other) => other.token === token) ? {} : { pills: [...pills, pill] }));
}

export function removePill(id: string): void {
  changeDraft(({ pills }) => ({ pills: pills.filter((pill) => pill.id !== id) }));
}
