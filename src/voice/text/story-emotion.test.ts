/*
 * Pins which emotion a paragraph gets from its words, cues and signs.
 */
import { expect, it } from "vitest";
import { inferParagraphStoryEmotion } from "./story-emotion.ts";

// "calm" is the fallback handed in, so those rows mean that no mood matched: "help" and "run"
// shout only at the start or after a sign.
it.each([
  ["She whispered, then tiptoed away.", "whisper"],
  ["STOP!", "shouting"],
  ["\"Run for your lives!\"", "shouting"],
  ["It creaked... and then... silence", "suspenseful"],
  ["He was holding his breath.", "suspenseful"],
  ["At last! They won.", "triumphant"],
  ["Don’t worry.", "comforting"],
  ["<giggle> Well.", "excited"],
  ["Great!", "calm"],
  ["Happy to help! The run is over!", "calm"],
  ["", "calm"],
])("tells %j %s", (text, emotion) => {
  expect(inferParagraphStoryEmotion(text, "calm")).toBe(emotion);
});
