/*
 * Pins down how typed text is read: as a mode command, an answer to a card, a build approval, a
 * cue for a kind of request, a list of names, or a target already seen. Most tables pair near
 * misses with hits, since a wrong reading either way changes what happens next. The readers are
 * called directly with plain strings and share no state. At the end, seven of them run over long
 * repetitive texts, to keep their patterns from slowing down on such input.
 */
import { describe, expect, it } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { readApprovalAnswer } from "./approval-answer.ts";
import { isBuildApprovalPhrase } from "./build-approval.ts";
import { extractShortBulletLabels } from "./bullet-labels.ts";
import { parseModeCommand } from "./mode-command.ts";
import { isReconTargetCaptured } from "./recon-target-match.ts";
import { impliesWebSearchIntent, isListOnlyNoCodeRequest, isOutsideAdvisorReviewRequest } from "./request-cues.ts";

// The third value is what remains as the prompt. A bare command is replaced by a default sentence,
// while words behind it stay as typed: " /PLAN a new shop " gives "a new shop". "/planning ahead"
// only begins like a command, so it keeps its text and gets no mode.
it.each([
  ["/plan", "plan", "Create a clear step-by-step plan without making changes."],
  [" /PLAN a new shop ", "plan", "a new shop"],
  ["/planning ahead", undefined, "/planning ahead"],
  ["/act", "act", "Proceed and execute the approved plan."],
  ["⚡ Proceed & Execute", "act", "Proceed and execute the approved plan."],
  ["⚡️proceed execute step 2", "act", "step 2"],
  ["Dont change anything, how is it built?", "plan", "Dont change anything, how is it built?"],
  ["plan only, but open messenger first", undefined, "plan only, but open messenger first"],
])("%s: mode %s, %s", (prompt, explicitMode, strippedCommandPrompt) => {
  // Without a mode, the spread adds no key.
  expect(parseModeCommand(prompt)).toEqual({ ...(explicitMode && { explicitMode }), strippedCommandPrompt });
});

// Null means the text settles nothing: it asks back, sets a condition, contradicts itself or names
// something else. "Yes, delete it" fits the card below, but "yes, cancel it" names another act and
// "yes, delete Ann" another target, so neither may count as approval.
it.each<[answer: boolean | null, ...texts: string[]]>([
  [true, "yes", "OK!", "confirm", "Yes, delete it", "go ahead and delete", "Sure, go ahead.", "delete the client", "yes please", "Ja", "oui, merci", "はい"],
  [false, "no", "No, don’t", "no thanks", "don't delete it", "I do not approve", "Nein"],
  [
    null, "yes but not that one", "Confirm the appointment with Bob", "ok, what is this", "yes?", "no, delete the other one", "yes, delete Ann",
    "Don't worry, go ahead", "yes, cancel it", "client", "Never mind the client, open the invoices", "", "no, go ahead", "yes, open Bob's page",
  ],
])("to a card, %s is the answer of %s and others", (answer, ...texts) => {
  const read = (text: string) => readApprovalAnswer(text, 'Click element "Delete client" on Appointment with Bob\n\nYou have not asked for this step yourself.');
  // Collecting the misread texts makes a failure list them together, not just the first.
  expect(texts.filter((text) => read(text) !== answer)).toEqual([]);
});

/**
 * With an empty reply, only the prompt can decide. The wrapper also gives this reader the
 * one-string shape that the table needs.
 */
const searches = (userPrompt: string) => impliesWebSearchIntent({ userPrompt, assistantReplyText: "" });

it.each<[(prompt: string) => boolean, string, boolean]>([
  [isBuildApprovalPhrase, "yes, go ahead and build it!", true],
  [isBuildApprovalPhrase, "Looks good — build it.", true],
  [isBuildApprovalPhrase, "[✅X-ray scope approved] Target: …", true],
  [isBuildApprovalPhrase, "yes, go ahead and build it! Then send me the bill.", false],
  [isBuildApprovalPhrase, "don't do it", false],

  [isListOnlyNoCodeRequest, "Build a website? No, don’t code, give me ideas", true],
  [isListOnlyNoCodeRequest, "summarize the reels in messenger", true],
  [isListOnlyNoCodeRequest, "build me an app that finds reels", false],
  [isListOnlyNoCodeRequest, "fix the header", false],

  [isOutsideAdvisorReviewRequest, "Send this plan over to the Senior Architect", true],
  [isOutsideAdvisorReviewRequest, "have gemini check it", true],
  [isOutsideAdvisorReviewRequest, "critique our blueprint with GPT", true],
  [isOutsideAdvisorReviewRequest, "run a web-ai audit", true],
  [isOutsideAdvisorReviewRequest, "review the code", false],

  [searches, "show me pictures of lighthouses", true],
  [searches, "Open https://tea.example.com/shop", true],
  [searches, "google the error in my code", false],
  [searches, "what is 3 times 4?", false],
])("%o %s: %s", (test, prompt, expected) => expect(test(prompt)).toBe(expected));

it("believes no reply that claims a search", () => {
  const assistantReplyText = "I've searched for it: it rains.";
  expect(impliesWebSearchIntent({ userPrompt: "How is the weather?", assistantReplyText })).toBe(true);
  // The same reply as above, now without a question: its claim to have searched isn't enough.
  expect(impliesWebSearchIntent({ userPrompt: "", assistantReplyText })).toBe(false);
});

it("reads the names in a list, and no talk around it", () => {
  // Four lines must drop out besides the blank ones: both lead-ins, the address and "Lonely line",
  // which has no bullet and stands apart. "2) bank Rules" repeats "Bank rules" in other capitals,
  // so the first spelling stays.
  const text = [
    "Please inspect these:", "- Bank rules", "Receipts", "chart of accounts", "and these", "2) bank Rules", "* https://shop.test", "",
    "", "", "", "Lonely line", "", "", "", "", "• Payroll",
  ].join("\r\n");
  expect(extractShortBulletLabels(text)).toEqual(["Bank rules", "Receipts", "chart of accounts", "Payroll"]);
  // "Sales" twice and 30 items make 31 different names, of which 16 come back.
  expect(extractShortBulletLabels("Sales\n".repeat(2) + Array.from({ length: 30 }, (_, index) => `- Item ${index}`).join("\n"))).toHaveLength(16);
});

// "The expense categories" has to be found through the summary "Every category of an expense", in
// other order and number. "Recurring transactions" shares no word with either view, and "…" holds
// no word that could be missing.
it.each([
  ["Bank transactions", true],
  ["The expense categories", true],
  ["Recurring transactions", false],
  ["HR", false],
  ["…", true],
])("%s is captured: %s", (requested, expected) => {
  const views = [
    { slug: "banking", label: "Banking", url: "https://books.test/app/banking", compactSummary: "Feeds and matches" },
    { slug: "view-2", label: "Settings", url: "https://books.test/app/setup", compactSummary: "Every category of an expense" },
  ];
  expect(isReconTargetCaptured(requested, views)).toBe(expected);
});

describe("200 kB of hostile text", () => {
  const pieces = [" ", "\n", "a", "-", "1", "/plan ", "⚡ proceed ", "yes, ", "don't ", "open a.", "find me ", "send ", "build me ", "ask "];
  const view = { slug: "banking", label: "Banking", url: "https://books.test/", compactSummary: "Feeds" };
  const captured = (text: string) => isReconTargetCaptured(text, [view]);
  it.each([
    parseModeCommand, isBuildApprovalPhrase, isListOnlyNoCodeRequest, isOutsideAdvisorReviewRequest, searches, extractShortBulletLabels, captured,
  ])("%o stays quick", (read) => {
    for (const piece of pieces) {
      // The closing "x" stops a pattern from simply matching the run up to the end of the text,
      // which is where backtracking gets expensive. repeat() drops the fraction of an uneven
      // division.
      const text = `⚡ proceed ${piece.repeat(200_000 / piece.length)}x`;
      expect(isQuick(() => read(text)), JSON.stringify(piece)).toBe(true);
    }
  });
});
