/*
 * Pins which price a provider and a model name lead to, and what a call then costs. The big table
 * is looked up at a fixed time before both price rises, the risen price is asked for with an
 * explicit time, and the cost formula is checked apart, with prices made up for it.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { defaultSettings } from "#settings/default-settings.ts";
import { calculateCostUsd, getDatedGeminiPricing, getModelPricing } from "./model-pricing.ts";

afterEach(() => void vi.useRealTimers());

describe("the price of a model", () => {
  // Some rows hold the order of the price lists: "gemini-3.8-flash-lite" would cost 0.3 and 2.5 if
  // the families were asked first. "gemini-3.9-pro" must not be taken for a "mini".
  it.each([
    ["gemini", "gemini-3.8-flash", 0.75, 3.75],
    ["gemini", "gemini-3.8-flash-lite", 0.75, 3.75],
    ["gemini", "gemini-3.8-flash-lite-tts", 0.5, 6],
    ["gemini", "gemini-3.5-flash-lite", 0.3, 2.5],
    ["gemini", "gemini-3.1-flash-lite", 0.25, 1.5],
    ["gemini", "gemini-3.1-flash-lite-image", 0.3, 30],
    ["gemini_byok", "gemini-3.9-pro", 2, 10],
    ["openrouter", " Google/Gemini-4-Argon ", 2, 10],
    ["openrouter", "some/model:free", 0, 0],
    ["local", "opus-at-home", 0, 0],
    ["openai", "gpt-4o", 2.5, 10],
    ["openrouter", "openai/gpt-4o-2024-08-06", 2.5, 10],
    ["openai", "o4-mini", 0.75, 3.75],
    ["deepseek", "deepseek-reasoner", 0.55, 2.19],
    ["deepseek", "deepseek-chat", 0.27, 1.1],
    ["claude", "claude-sonnet-4-6", 3, 15],
    ["claude", "claude-opus-5", 15, 60],
    ["groq", "unheard-of", 1, 3],
  ])("%s %s", (provider, model, inputPer1M, outputPer1M) => {
    // By the real clock, the rows for flash and argon would fail once their prices have doubled.
    vi.useFakeTimers({ now: new Date("2026-06-01") });
    expect(getModelPricing(provider, model)).toMatchObject({ inputPer1M, outputPer1M });
  });

  it("rises on its day", () => {
    expect(getDatedGeminiPricing("gemini-3.8-flash", Date.UTC(2028))).toEqual({
      inputPer1M: 1.5,
      cachedInputPer1M: 0.15,
      outputPer1M: 7.5,
    });
  });

  // The last two rows fall back to the list price of 3, as a negative price or one price alone
  // doesn't count.
  it.each([
    [{ inputPricePer1M: 0, outputPricePer1M: 0 }, { inputPer1M: 0, isFree: true }],
    [{ inputPricePer1M: 7, outputPricePer1M: 8 }, { inputPer1M: 7, outputPer1M: 8 }],
    [{ inputPricePer1M: -1, outputPricePer1M: 8 }, { inputPer1M: 3 }],
    [{ inputPricePer1M: 7 }, { inputPer1M: 3 }],
  ])("is the owner's own where both are given: %o", (prices, expected) => {
    const claude = { ...defaultSettings.providers.claude, ...prices };
    const settings = { providers: { ...defaultSettings.providers, claude } };
    expect(getModelPricing("claude", "claude-sonnet-4-6", settings)).toMatchObject(expected);
  });
});

// In the first row 600,000 tokens at 0.75 and 400,000 at a tenth of that make 0.45 + 0.03. The
// third names more cached tokens than there is input, so the whole million counts as cached.
it.each([
  [400_000, { inputPer1M: 0.75, outputPer1M: 2 }, 0.48 + 2],
  [400_000, { inputPer1M: 0.75, cachedInputPer1M: 0, outputPer1M: 2 }, 0.45 + 2],
  [9_000_000, { inputPer1M: 1, outputPer1M: 2 }, 0.1 + 2],
  [0, { inputPer1M: 0.75, outputPer1M: 2, isFree: true }, 0],
])("a million tokens in and out, %d of them cached, at %o", (cached, pricing, cost) => {
  expect(calculateCostUsd(1_000_000, 1_000_000, pricing, cached)).toBeCloseTo(cost, 10);
});
