/*
 * Checks that a voice's id is found with spaces around it and within a link, but not in a name.
 */
import { expect, it } from "vitest";
import { elevenLabsVoiceIdIn } from "./elevenlabs-voices.ts";

it.each([
  [" 21m00Tcm4TlvDq8ikWAM ", "21m00Tcm4TlvDq8ikWAM"],
  ["https://elevenlabs.io/app/voice-library?voiceId=21m00Tcm4TlvDq8ikWAM", "21m00Tcm4TlvDq8ikWAM"],
  ["Rachel", ""],
])("finds the id of a voice in %j", (text, id) => {
  expect(elevenLabsVoiceIdIn(text)).toBe(id);
});
