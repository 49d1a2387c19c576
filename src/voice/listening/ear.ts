/** One way of turning the owner's speech into text. */
export interface Ear {
  /** While it is closed, nothing is heard, and what was being said is dropped. */
  setOpen(isOpen: boolean): void;
  /** The owner is in the middle of a sentence. */
  isHearing(): boolean;
  /** The owner has said everything; finishes when that is understood. */
  finish(): Promise<void>;
  close(): void;
}

export interface Heard {
  words: string;
  /** On the clock of `Date.now()`. */
  startedAt: number;
  /** Undefined when the voice wasn't compared. */
  isOwnersVoice?: boolean | undefined;
}

export interface EarOptions {
  onWords(heard: Heard): void;
  /** It hears nothing any more. */
  onLost(reason: string): void;
}
