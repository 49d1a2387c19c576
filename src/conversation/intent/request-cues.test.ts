/*
 * Holds sample prompts against three yes-or-no checks: approval to build, a request for outside
 * review and a wish for a web search. The table sets near-alike prompts side by side, so that
 * "build it!" passes where "build it?" does not. The last block runs the same checks on long
 * repetitive text, where a pattern that backtracks badly would show.
 */
import { describe, expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { isBuildApprovalPhrase } from "./build-approval.ts";
import { impliesWebSearchIntent, isOutsideAdvisorReviewRequest } from "./request-cues.ts";

/**
 * The empty reply leaves the answer to the prompt alone, and gives this check the same shape as
 * the other two in the table.
 */
const searches = (userPrompt: string) => impliesWebSearchIntent({ userPrompt, assistantReplyText: "" });

it.each<[(prompt: string) => boolean, string, boolean]>([
  [isBuildApprovalPhrase, "yes, go ahead and build it!", true],
  [isBuildApprovalPhrase, "Looks good — build it.", true],
  [isBuildApprovalPhrase, "OK, please build it now, thanks 🚀", true],
  [isBuildApprovalPhrase, "build it?", false],
  [isBuildApprovalPhrase, "[✅X-ray scope approved] Target: …", true],
  [isBuildApprovalPhrase, "yes, go ahead and build it! Then send me the bill.", false],
  [isBuildApprovalPhrase, "don't do it", false],

  [isOutsideAdvisorReviewRequest, "Send this plan over to the Senior Architect", true],
  [isOutsideAdvisorReviewRequest, "have gemini check it", true],
  [isOutsideAdvisorReviewRequest, "critique our blueprint with GPT", true],
  [isOutsideAdvisorReviewRequest, "run a web-ai audit", true],
  [isOutsideAdvisorReviewRequest, "review the code", false],

  [searches, "show me pictures of lighthouses", true],
  [searches, "Open https://tea.example.com/shop", true],
  [searches, "google the error in my code", false],
  [searches, "Look on Google for the tallest tower", true],
  [searches, "Who founded Google?", false],
  [searches, "What do Google Ads cost?", false],
  [searches, "what is 3 times 4?", false],
])("%o %s: %s", (test, prompt, expected) => expect(test(prompt)).toBe(expected));

// The claim counts only behind a prompt that got past the earlier checks: the same reply yields
// true after a question about the weather and false after an empty prompt.
it("believes no reply that claims a search", () => {
  const assistantReplyText = "I've searched for it: it rains.";
  expect(impliesWebSearchIntent({ userPrompt: "How is the weather?", assistantReplyText })).toBe(true);
  expect(impliesWebSearchIntent({ userPrompt: "", assistantReplyText })).toBe(false);
});

describe("200 kB of hostile text", () => {
  const pieces = [" ", "\n", "a", "-", "1", "yes, ", "don't ", "open a.", "find me ", "send ", "build me ", "ask "];
  it.each([isBuildApprovalPhrase, isOutsideAdvisorReviewRequest, searches])("%o stays quick", (read) => {
    for (const piece of pieces) {
      // `repeat` drops the fraction, so the 7 characters of "open a." are repeated 28,571 times.
      const text = `yes, ${piece.repeat(200_000 / piece.length)}x`;
      expect(isQuick(() => read(text)), JSON.stringify(piece)).toBe(true);
    }
  });
});
