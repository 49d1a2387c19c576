/** One way of turning the owner's speech into text. */
export interface Ear {
  /** While it is closed, nothing is heard, and what was being said is dropped. */
  setOpen(isOpen: boolean): void;
  /** The owner has said everything; finishes when that is understood. */
  finish(): Promise<void>;
  close(): void;
}

export interface EarOptions {
  /** A time on the clock of `Date.now()`, and what was said from then on. */
  onWords(words: string, startedAt: number): void;
  /** It hears nothing any more. */
  onLost(reason: string): void;
}
