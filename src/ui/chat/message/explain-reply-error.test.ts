import { expect, it } from "vitest";
import { explainReplyError } from "./explain-reply-error.ts";

it.each<[string | true, RegExp, boolean]>([
  ["Claude API error (401): Unauthorized", /key.*choose another provider/, true],
  ["OpenAI: You exceeded your current quota", /Top it up/, true],
  ["Groq API error (429): Too Many Requests", /Wait a minute/, false],
  ["Claude: Overloaded", /in a minute/, false],
  ["OpenRouter: model x/y does not exist", /Choose another one/, true],
  ["Claude needs an API key. Add yours in the settings.", /^Claude needs an API key. Add yours/, true],
  ["Managed Gemini is not connected in this version. Choose another provider in the settings.", /^Managed/, true],
  ["Something odd.", /^Something odd. Send the message again.$/, false],
  [true, /^The reply failed. Send/, false],
])("%j tells the owner what to do", (error, sentence, isAboutModel) => {
  expect(explainReplyError(error)).toMatchObject({ sentence: expect.stringMatching(sentence), isAboutModel });
});
