/*
 * Pins down two pure decisions with tables of cases: what follows a rate limit, and which Gemini
 * model an id stands for.
 */
import { expect, it } from "vitest";
import { normalizeGeminiModel } from "./gemini-models.ts";
import { decideRateLimitFallback } from "./rate-limit-fallback.ts";

// Without a maximum the cap is 3, so a count of 2 still passes and 3 halts. A maximum of 0 is
// raised to 1, which lets the first paid fallback through.
it.each([
  [{ localOllamaAvailable: true, allowPaid429HostedFallback: true }, "route_local_ollama"],
  [{ allowPaid429HostedFallback: true, paidFallbackCountThisSession: 2 }, "allow_opted_in_hosted_fallback"],
  [{ allowPaid429HostedFallback: true, paidFallbackCountThisSession: 3 }, "halt_and_notify_user"],
  [{ allowPaid429HostedFallback: true, maxPaidFallbacksPerSession: 0 }, "allow_opted_in_hosted_fallback"],
  [{}, "halt_and_notify_user"],
])("spends nothing on a busy service that the owner didn't agree to: %o", (facts, action) => {
  // Each case overrides only what it is about; with nothing overridden, the answer is to halt.
  const none = { localOllamaAvailable: false, localOllamaModelId: "", allowPaid429HostedFallback: false, paidFallbackCountThisSession: 0 };
  expect(decideRateLimitFallback({ ...none, ...facts }).action).toBe(action);
});

// An empty id gets the default, spaces and path prefixes are dropped, and some older ids move to a
// newer model while gemini-3.1-flash-lite stays.
it.each([
  ["", "gemini-3.8-flash"],
  ["models/gemini-2.5-flash-lite", "gemini-3.5-flash-lite"],
  ["gemini-1.5-pro", "gemini-3.8-flash"],
  [" argon-4 ", "gemini-4-argon"],
  ["models/google/gemini-3.8-flash", "gemini-3.8-flash"],
  ["gemini-3.1-flash-lite", "gemini-3.1-flash-lite"],
])("takes the Gemini model %j for %s", (id, model) => {
  expect(normalizeGeminiModel(id)).toBe(model);
});
