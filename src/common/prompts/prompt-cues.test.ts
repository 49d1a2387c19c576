/*
 * Holds the prompt readers to tables of example sentences: stop orders, key setup, read-only
 * goals, small talk and the session role. Near misses stand beside hits, so a pattern that is
 * loosened or tightened too far fails a row here. The last block runs the same five functions over
 * very long, repetitive texts, since regular expressions with nested or open repeats can take far
 * longer on those than on ordinary prompts.
 */
import { describe, expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { isKeySetupGoal, isReadOnlyIntent } from "./prompt-cues.ts";
import { classifySessionRole } from "./session-role.ts";
import { isSmallTalkPrompt } from "./small-talk.ts";
import { isStopCommand } from "./stop-command.ts";

describe("isStopCommand", () => {
  // The last case has 106 characters, more than the 90 that isOnlyStop allows, so it has to be
  // found by splitting the text into sentences and searching them for a stop phrase.
  it.each([
    "stop", "Stop!", "stop it, please", "please stop now", "hey vyra bot, stop everything you're doing", "hey vyrabot stop",
    "ok stop it now, I'll fix it", "wait,  cancel\nall jobs", "abort", "halt the harvester.", "Please stop all of this and wait", "stop all bots", "Halt all activity!", "stop the bots", "That is wrong. Stop doing that",
    "No, stop!", "STOP STOP STOP", "ok, cancel that…",
    `${"I have looked at what you did with the invoices and I no longer want any of it in there"}, cancel the backup`,
  ])("%s", (text) => expect(isStopCommand(text)).toBe(true));

  // "Cancel all jobs for Friday" fails because an order may go on with "for today" or "for now"
  // but not with another day. The last case is 255 characters long once trimmed, over the limit of
  // 220.
  it.each([
    "", "add a stop button", "the stop loss is wrong", "make it cancel on click", "write a page that can abort", "don't stop",
    "Cancel all unpaid invoices in Jobber", "cancel all jobs for Friday",
    "Stop all ads for Pardell", "Please stop all newsletters in my inbox",
    "Where is the next bus stop?", `stop everything ${"now ".repeat(60)}`,
  ])("not: %s", (text) => expect(isStopCommand(text)).toBe(false));
});

// A key's name is enough without any verb, as in the German row. The path "/settings" counts
// before a slash, a query or the end, but not before a hyphen, hence the false for
// "settings-archive".
it.each([
  ["Paste my site key into the form", true],
  ["set-up the webhook keys", true],
  ["check the accesstokens", true],
  ["save maps configuration", true],
  ["open https://app.test/admin/settings?tab=2", true],
  ["open https://app.test/settings-archive", false],
  ["Trag den Stripe API-Key im Shop ein", true],
  ["press any key to go on", false],
  ["", false],
])("%s is about keys: %s", (goal, isAboutKeys) => expect(isKeySetupGoal(goal)).toBe(isAboutKeys));

// A negated clause runs on past a comma but ends at a full stop. So "save the key" is part of what
// is not wanted in the second row, and a write request of its own in the third.
it.each([
  ["Just list the keys and don't save anything", true],
  ["Don’t delete anything, and save the key", true],
  ["Don't delete anything. Save the key", false],
  ["Read only: which plan are we on?", true],
  ['Without changing the rest, look around. Then click "Apply"', false],
  ["Don't touch the others. Enable the two new maps APIs", false],
  ["List the keys", false],
  ["", false],
])("%s changes nothing: %s", (goal, isReadOnly) => expect(isReadOnlyIntent(goal)).toBe(isReadOnly));

// The last row comes to 128 characters once trimmed, and small talk has to stay under 120.
it.each([
  ["hi!!", true],
  ["thanks.", true],
  ["What’s up?", true],
  ["tell me a joke about winter", true],
  ["hi, can you check my invoices", false],
  ["Cancel my subscription", false],
  ["Go on with phase 3 of the master plan", false],
  ["have a look at pardell.com", false],
  ["what is in C:\\Users", false],
  ["la ".repeat(43), false],
])("%s is small talk: %s", (prompt, isSmallTalk) => expect(isSmallTalkPrompt(prompt)).toBe(isSmallTalk));

describe("classifySessionRole", () => {
  // The first row fits the coder and the director patterns alike and shows that the coder is tried
  // first. In "ask Bob. Move the cursor" the full stop keeps "ask" and "cursor" from being read as
  // one order.
  it.each([
    ["write the code for the login form, then ask Cursor", "standalone_coder"],
    ["fix the bug in the tsx", "standalone_coder"],
    ["Create a new website for my bakery", "standalone_coder"],
    ["Build me a small web page for the bakery", "standalone_coder"],
    ["write a script that renames my photos", "standalone_coder"],
    ["Create a website account for Ana", "browser_operator"],
    ["have Claude Code fix it", "director"],
    ["fix the bug", "browser_operator"],
    ["ask Claude  Code to fix the login bug", "director"],
    ["ask Bob. Move the cursor", "browser_operator"],
    ["go on with phase 3 of the master_plan", "director"],
    ["Do the next milestone", "director"],
    ["run auto-qa", "qa_tester"],
    ["find a plumber in Austin", "browser_operator"],
  ])("%s: %s", (prompt, role) => expect(classifySessionRole(prompt).role).toBe(role));

  it("lets Director QA take everything but code", () => {
    // Both facts are set at once: the first prompt would be browser work without the flag, and the
    // second shows that the configured mode still reaches a coding prompt while the flag is on.
    const facts = { directorQaEnabled: true, configuredCodingMode: "hybrid_autofix" };
    expect(classifySessionRole("find a plumber", facts)).toMatchObject({ role: "director", playbookBotRole: "supervisor" });
    expect(classifySessionRole("write code", facts)).toMatchObject({ cloudCodingExecutionMode: "hybrid_autofix" });
  });
});

describe("200 kB of hostile text", () => {
  // The opening "read-only add" satisfies the read-only cue, without which isReadOnlyIntent would
  // stop before its costlier write patterns. Pieces are repeated to at least 200,000 characters,
  // "stop " for example 40,000 times.
  const hostile = [
    " ", "\n", "a", "stop ", "ask ", "write ", "add ", "add a ", "update x y z ", "don't ", "without ", "click `", "set ", "/api",
    "master ", "3 ", "save the ", "read ", "fix the bug in ", "phase 1", "run auto ",
  ].map((piece) => `read-only add${piece.repeat(Math.ceil(200_000 / piece.length))}`);

  it.each(Object.entries({ isStopCommand, isKeySetupGoal, isReadOnlyIntent, isSmallTalkPrompt, classifySessionRole }))(
    "%s stays quick",
    (_, read) => {
      // The opening takes 13 of the 20 characters in the failure message, which leaves 7 to
      // recognise the piece by.
      for (const text of hostile) expect(isQuick(() => read(text)), JSON.stringify(text.slice(0, 20))).toBe(true);
    },
  );
});
