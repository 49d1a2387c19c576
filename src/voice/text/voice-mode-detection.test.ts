/*
 * Checks which delivery mode a prompt selects, and which names lead to a mode. The table sets
 * sentences that sound alike but differ in intent side by side: a pattern that grows too wide
 * gives a mode where null is expected, and one that grows too narrow gives null where a mode is.
 */
import { expect, it } from "vitest";
import { detectVoiceModeFromPrompt, normalizeVoiceDeliveryMode } from "./voice-mode-detection.ts";

// Null means that the prompt asks for no mode. The first pattern that matches wins, so a row can
// depend on an earlier one staying out of the way: "Walk me through the plan" gets to
// architect_review because the instructional pattern refuses "the plan" there, while "the install"
// passes.
it.each<[string, string | null]>([
  ["Walk me through the plan", "architect_review"],
  ["walk me through the install", "instructional"],
  ["How do I set up the till, step by step?", "instructional"],
  ["Step by step, please", "instructional"],
  ["Execute the phased checklist step-by-step now", null],
  ["Apply these Senior Architect Review findings", null],
  ["Switch to architect review mode", "architect_review"],
  ["Tell me a short scary story", "storyteller"],
  ["tell us another storry", "storyteller"],
  ["read me a bedtime story", "storyteller"],
  ["Write a user story for the login", null],
  ["read this chapter aloud", "verbatim_reader"],
  ["Please whisper, it’s late", "whisper_companion"],
  ["Install Whisper on this PC", null],
  ["Copilot mode", "navigator_live"],
  ["silent co-pilot mode", "copilot_silent"],
  ["only speak if you are stuck", "copilot_silent"],
  ["stop project director", "concise"],
  ["Turn off co-pilot mode", "concise"],
  ["You can stop whispering now", "concise"],
  ["Turn off Copilot in Word", null],
  ["You can talk again", "concise"],
  ["Let’s brainstorm", "brainstorm"],
  ["Lies mir die Geschichte vor", null],
  ["Read that email out loud", "verbatim_reader"],
  ["Can you read out the last message?", "verbatim_reader"],
  ["I read out the numbers yesterday", null],
  ["Read the whole file, then fix the bug", null],
  ["Add a quiet mode to the app", null],
  ["Write an Instagram story about the sale", null],
  ["Write a story for Instagram about the sale", null],
  ["Write a story for my daughter", "storyteller"],
  ["Email the project director about the delay", null],
  ["Okay, be my project director", "project_director"],
  ["Is the server back to normal?", null],
  ["Hey Vyra, can we go back to normal?", "concise"],
  ["Please switch back to normal mode", "concise"],
  ["", null],
])("%j asks for %s", (prompt, mode) => {
  expect(detectVoiceModeFromPrompt(prompt).mode).toBe(mode);
});

it("hears whether all steps are wanted", () => {
  // "walk me through" picks the mode and "read all" sets the flag, which only instructional
  // carries.
  expect(detectVoiceModeFromPrompt("walk me through it and read all the steps")).toEqual({ mode: "instructional", continuousSteps: true });
  expect(detectVoiceModeFromPrompt("back to normal")).toEqual({ mode: "concise", revertToDefault: true });
});

it("knows a mode by its other names", () => {
  // "Deep-Dive" becomes deep_dive and " Story Mode" becomes story_mode before the lookup;
  // copilot_silent is an id already.
  expect(["Deep-Dive", " Story Mode", "copilot_silent", "karaoke", ""].map(normalizeVoiceDeliveryMode)).toEqual([
    "podcast_host", "storyteller", "copilot_silent", null, null,
  ]);
});
