/*
 * Lists the five tones with a meaning for each, in the order in which `Tone` declares them.
 */
import type { Tone } from "../tone.ts";

export const tones: { tone: Tone; meaning: string }[] = [
  { tone: "done", meaning: "Done, online" },
  { tone: "waiting", meaning: "Waits for you" },
  { tone: "failed", meaning: "Failed, stop" },
  { tone: "running", meaning: "Running" },
  { tone: "neutral", meaning: "Nothing special" },
];
