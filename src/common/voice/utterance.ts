/** What the local voice is to say, and how. */
export interface Utterance {
  text: string;
  /** A voice of the model's, or one that the studio mixes itself. */
  voice: string;
  /** 0 for the voice's own. */
  speed: number;
  isWhisper: boolean;
  emotion: string;
}

/** After the first text the rest comes quicker: the pronunciation is loaded by then, too. */
export const warmUpUtterance: Readonly<Utterance> = { text: "Hello.", voice: "", speed: 0, isWhisper: false, emotion: "" };
