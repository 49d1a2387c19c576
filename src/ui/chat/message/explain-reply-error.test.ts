/*
 * Feeds explainReplyError with error texts in the wording of providers and of the studio, and
 * checks which advice comes out. The first table covers errors with a known cause, where the exact
 * words must be kept as detail. The second covers sentences that already speak to the owner and
 * must come back without detail.
 */
import { expect, it } from "vitest";
import { explainReplyError } from "./explain-reply-error.ts";

/**
 * Has both "quota" and "billing", either of which leads to the advice to top up.
 */
const quota = "You exceeded your current quota, please check your plan and billing details.";
/**
 * This note is appended to some errors below. It contains "429", so on its own it would point to
 * too many requests; with the quota text before it, the quota must still win, as its cause is
 * tested earlier.
 */
const blocked = "Blocked silent paid hosted fallback on HTTP 429 (Local Ollama offline and paid fallback not opted in or session cap reached).";

// Several texts fit more than one cause and so pin down their order. "Request too large ... on
// tokens per minute" has to lead to a shorter message, and an unknown Groq error has to reach the
// last, general cause.
it.each<[string, RegExp]>([
  ["OpenAI: Incorrect API key provided: sk-a***z. You can find your API key at https://platform.openai.com/account/api-keys.", /accept the key/],
  ["Claude: invalid x-api-key", /accept the key/],
  ["OpenRouter: User not found.", /accept the key/],
  ["Claude API error (401): Unauthorized", /accept the key/],
  [`OpenAI: ${quota} ${blocked}`, /top it up/],
  ["Claude: Your credit balance is too low to access the Anthropic API.", /top it up/],
  ["DeepSeek: Insufficient Balance", /top it up/],
  [`OpenAI: Rate limit reached for gpt-5.4 on tokens per min (TPM): Limit 30000. Please try again in 4s. ${blocked}`, /in a minute, or/],
  ["Groq: Request too large for model `llama` on tokens per minute (TPM), please reduce your message size and try again.", /Shorten/],
  ["Claude: prompt is too long: 213462 tokens > 200000 maximum", /Shorten/],
  ["Google Gemini: The input token count (1300000) exceeds the maximum number of tokens allowed (1048576).", /Shorten/],
  ["OpenAI: The model `x` does not exist or you do not have access to it.", /know this model/],
  ["Claude: model: x", /know this model/],
  ["OpenRouter: x/y is not a valid model ID", /know this model/],
  ["Claude: Overloaded", /trouble at the moment/],
  ["OpenAI: The server had an error while processing your request.", /trouble at the moment/],
  ["Google Gemini API error (502): Bad Gateway", /trouble at the moment/],
  ["Google Gemini: User location is not supported for the API use.", /country/],
  ["Groq: Something odd", /could not answer/],
  ["No response from Local model. 127.0.0.1:11434 can't be reached (ECONNREFUSED). Check the address and the connection.", /Start Ollama/],
  ["Local model: model 'qwen' not found", /isn't installed/],
  ["No response from OpenAI. api.openai.com can't be reached (ENOTFOUND). Check the address and the connection.", /internet connection/],
  ["No response from OpenAI. The studio's host does not answer. Start it again.", /stopped on this computer/],
  ["No response stream from OpenAI", /sign-in page/],
  ["Claude: The connection to api.anthropic.com failed. Check the address and the connection.", /lost in the middle/],
  ["Local model timed out after 35s waiting for initial response.", /took too long/],
  ["Google Gemini refused the request (SAFETY).", /other words/],
])("%s", (error, sentence) => {
  // The note about the fallback must be gone from the detail, while everything else stays word for
  // word.
  expect(explainReplyError(error)).toMatchObject({ sentence: expect.stringMatching(sentence), detail: error.replace(` ${blocked}`, "") });
});

// "Claude needs an API key" begins with a provider's name but has no colon after it, so it counts
// as the studio's own sentence.
it.each<[string | true, string, boolean]>([
  ["Claude needs an API key. Add yours.", "Claude needs an API key. Add yours.", true],
  ["Managed Gemini is not connected in this version. Choose another provider.", "Managed Gemini is not connected in this version. Choose another provider.", true],
  ["Something odd.", "Something odd. Try again.", false],
  [true, "The reply failed. Try again.", false],
])("leaves the studio's own sentence: %s", (error, sentence, isAboutModel) => {
  // toEqual fails on an additional detail with a value, which toMatchObject would let pass.
  expect(explainReplyError(error)).toEqual({ sentence, isAboutModel });
});
