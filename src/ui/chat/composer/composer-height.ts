import { observable } from "#platform/state/observable.ts";

/** What an empty text field takes. */
export const emptyHeight = 52;
const lowest = 48;

/** In pixels, where the owner has set it; null lets the text field grow with its text. */
export const composerHeight = observable<number | null>(null);

/** Leaves the messages some room. */
export function highestComposer(): number {
  return Math.max(200, Math.round(innerHeight * 0.6));
}

export function setComposerHeight(height: number): void {
  composerHeight.update(Math.min(highestComposer(), Math.max(lowest, Math.round(height))));
}

export function resetComposerHeight(): void {
  composerHeight.update(null);
}
