/*
 * Checks the way from a bot's record to the texts its owner edits and back. The first test
 * rewrites the duties and looks for leftovers in the record and its memory block; the second
 * merges the owner's notes with the bot's newer ones.
 */
import { expect, it } from "vitest";
import { correctionOf, dutiesOf, withDuties } from "./bot-duties.ts";
import { botMemoryBlock } from "./bot-memory-block.ts";
import { newBot, withNote } from "./bot-program.ts";

/**
 * Serves as prompt, description and feature at once, so a new prompt has to replace it in all
 * three.
 */
const told = "You book tables.";

it("is told what its owner has rewritten, and none of the old", () => {
  const bot = newBot("host", {
    name: "Host", systemPrompt: told, shortDescription: told, newFeatures: [told, "Speaks French"], stateMarkdown: "# Host\n- Ana likes the window",
    autonomousChecklist: [{ step: "Read the requests" }, { step: "Book", verification: "a mail comes" }],
  });
  const duties = dutiesOf(bot);
  expect(duties).toEqual({ prompt: told, features: "Speaks French", routine: "Read the requests\nBook (a mail comes)", rules: "", notes: "# Host\n- Ana likes the window" });
  // Writing back unchanged duties loses nothing, though the features may change their order.
  expect(withDuties(bot, duties)).toMatchObject({ ...bot, customFeatures: expect.arrayContaining(bot.customFeatures) as string[] });

  const corrected = withDuties(bot, { prompt: "You book rooms.", routine: "1. Read the mail\r\n\n 2) Book a room ", notes: " " });
  const block = botMemoryBlock(corrected);
  expect(block).toContain("1. Read the mail\n2. Book a room");
  // Searching the whole record as text finds an old sentence in any field.
  expect(JSON.stringify(corrected) + block).not.toMatch(/tables|window/);
  expect(corrected.shortDescription).toBe("You book rooms.");
});

it("keeps what it has noted while its owner corrected its notes", () => {
  const bot = newBot("host", { name: "Host", stateMarkdown: "# Host\n- Ana likes the window" });
  const before = dutiesOf(bot);
  const now = dutiesOf({ ...bot, stateMarkdown: withNote(bot, "Bo comes at 8") });
  // The owner changed nothing, so the newer note doesn't count as a correction.
  expect(correctionOf(before, before, now)).toEqual({});
  expect(correctionOf(before, { ...before, notes: "# Host\n- Ana likes the door" }, now).notes).toMatch(/^# Host\n- Ana likes the door\n## .*\n- .* Bo comes at 8$/);
});
