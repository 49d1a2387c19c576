import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { parseModeCommand } from "./mode-command.ts";

it.each([
  ["/plan", "plan", "Create a clear step-by-step plan without making changes."],
  [" /PLAN a new shop ", "plan", "a new shop"],
  ["/plan: a new shop", "plan", "a new shop"],
  ["/plan mode", "plan", "Create a clear step-by-step plan without making changes."],
  ["/planning ahead", undefined, "/planning ahead"],
  ["ok switch to plan mode please", "plan", "Create a clear step-by-step plan without making changes."],
  ["ok turn off plan mode", "act", "Plan mode is off now. Say so, and begin nothing yet."],
  ["What is plan mode?", undefined, "What is plan mode?"],
  ["/act", "act", "Proceed and execute the approved plan."],
  ["⚡ Proceed & Execute", "act", "Proceed and execute the approved plan."],
  ["⚡️proceed execute step 2", "act", "step 2"],
  ["Dont change anything, how is it built?", "plan", "Dont change anything, how is it built?"],
  ...["Do not edit any files yet", "Look at the shop. Plan only!", "A new checkout, please plan only", "Just planning: a new checkout", "do not execute", "Read-only, please", "Hey Vyra, pls dont change anything thx", "What does it cost? Don’t change anything!"].map((prompt): [string, string, string] => [prompt, "plan", prompt]),
  ...[
    "Fix the header, but don't change anything else", "Don’t edit any files in src/old", "Write the script, but do not execute it", "Publish it, don't change anything", "Don't change anything. Can you publish it?",
    "The free plan only allows two users: change that to three", "I'm just planning a party, order balloons", "Write to the team: plan only",
  ].map((prompt): [string, undefined, string] => [prompt, undefined, prompt]),
  ["plan only, but open messenger first", undefined, "plan only, but open messenger first"],
])("%s: mode %s, %s", (prompt, explicitMode, strippedCommandPrompt) => {
  expect(parseModeCommand(prompt)).toEqual({ ...(explicitMode && { explicitMode }), strippedCommandPrompt });
});

it("names no plan where there is none", () => {
  expect(parseModeCommand("⚡ Proceed & Execute", false).strippedCommandPrompt).toMatch(/do what I asked you to look at/);
  expect(parseModeCommand("/act send it", false).strippedCommandPrompt).toBe("send it");
});

it("reads 200 kB of hostile text quickly", () => {
  for (const piece of [" ", "\n", "a", ".", "now ", "/plan ", "⚡ proceed ", "don't "]) {
    const text = `⚡ proceed ${piece.repeat(200_000 / piece.length)}x`;
    expect(isQuick(() => parseModeCommand(text)), JSON.stringify(piece)).toBe(true);
  }
});
