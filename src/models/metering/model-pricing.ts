/*
 * Finds what a model costs per million tokens and works out the price of a call from that. A
 * lookup tries the owner's own prices, free models, the dated Gemini list, exact names, families
 * by pattern and at last a flat default. The first hit ends it, so the order of these steps, and
 * of the rows in the pattern lists, decides the price. Prices from the lists are handed out as the
 * shared objects themselves, so callers must not change them.
 */
import type { AppSettings, ProviderSettings } from "#settings/app-settings.ts";

/** US dollars per million tokens. */
export interface ModelPricing {
  inputPer1M: number;
  outputPer1M: number;
  /** Without it, cached input costs a tenth of other input. */
  cachedInputPer1M?: number;
  /**
   * Makes a call cost 0, whatever the prices beside it say.
   */
  isFree?: boolean;
}

const free: ModelPricing = { inputPer1M: 0, outputPer1M: 0, isFree: true };
const argon: ModelPricing = { inputPer1M: 2, cachedInputPer1M: 0.1, outputPer1M: 10 };
const flash: ModelPricing = { inputPer1M: 0.75, cachedInputPer1M: 0.075, outputPer1M: 3.75 };
const flashLite: ModelPricing = { inputPer1M: 0.3, cachedInputPer1M: 0.03, outputPer1M: 2.5 };

/**
 * Months count from 0, so the rises come on 1 December 2026 and 1 January 2027, at midnight UTC in
 * whatever time zone the device is.
 */
const argonPriceRise = Date.UTC(2026, 11, 1);
const flashPriceRise = Date.UTC(2027, 0, 1);

/** The first that fits the name counts. From the given day on a price is twice as high. */
const geminiPrices: readonly (readonly [names: RegExp, price: ModelPricing, rise?: number])[] = [
  [/argon/, argon, argonPriceRise],
  [/^gemini-3\.8-flash-lite-tts$/, { inputPer1M: 0.5, outputPer1M: 6 }, flashPriceRise],
  [/^gemini-3\.8-flash-tts$/, { inputPer1M: 0.5, outputPer1M: 9 }, flashPriceRise],
  [/^gemini-3\.6-flash$|3\.8-(flash|live)/, flash, flashPriceRise],
  [/^gemini-nano-banana-2\.1$|^gemini-3\.1-flash-lite-image$/, { inputPer1M: 0.3, outputPer1M: 30 }],
  [/3\.5-flash-lite/, flashLite],
  [/3\.1-flash-lite/, { inputPer1M: 0.25, cachedInputPer1M: 0.025, outputPer1M: 1.5 }],
];

/** Models that would be priced wrongly by their family. */
const modelPrices = new Map<string, ModelPricing>([
  ["gpt-5.4", { inputPer1M: 2.5, cachedInputPer1M: 0.25, outputPer1M: 15 }],
  ["gpt-4.1", { inputPer1M: 2, cachedInputPer1M: 0.5, outputPer1M: 8 }],
  ["gpt-4o", { inputPer1M: 2.5, cachedInputPer1M: 1.25, outputPer1M: 10 }],
  ["gpt-4o-mini", { inputPer1M: 0.15, cachedInputPer1M: 0.075, outputPer1M: 0.6 }],
  ["llama-3.3-70b-versatile", { inputPer1M: 0.59, outputPer1M: 0.79 }],
  ["llama-3.1-8b-instant", { inputPer1M: 0.05, outputPer1M: 0.08 }],
]);

/** Here too the first that fits counts. */
const familyPrices: readonly (readonly [names: RegExp, price: ModelPricing])[] = [
  [/flash-lite/, flashLite],
  // "gemini" itself ends in "mini".
  [/flash|(?<!ge)mini|small/, flash],
  [/haiku/, { inputPer1M: 0.8, outputPer1M: 4 }],
  [/^(?=.*deepseek).*(r1|reasoner)/, { inputPer1M: 0.55, outputPer1M: 2.19 }],
  [/deepseek/, { inputPer1M: 0.27, outputPer1M: 1.1 }],
  [/sonnet/, { inputPer1M: 3, outputPer1M: 15 }],
  [/opus|o1/, { inputPer1M: 15, outputPer1M: 60 }],
  [/grok/, { inputPer1M: 2, outputPer1M: 10 }],
  [/pro/, argon],
];
const unknownModelPrice: ModelPricing = { inputPer1M: 1, outputPer1M: 3 };

export function getModelPricing(provider: string, model: string, settings?: Pick<AppSettings, "providers">): ModelPricing {
  const providers: Partial<Record<string, ProviderSettings>> = settings?.providers ?? {};
  // Asked before anything else, so the owner's price also holds for local and ":free" models.
  const ownersPrice = priceOfOwner(providers[provider]);
  if (ownersPrice) return ownersPrice;
  const id = model.trim().toLowerCase();
  if (provider === "local" || id.endsWith(":free")) return free;
  /** "openai/gpt-4o-2024-08-06" costs what "gpt-4o" does. */
  const name = id.replace(/^.*\//, "").replace(/-\d{4}-\d\d-\d\d$/, "");
  return (
    getDatedGeminiPricing(id) ??
    modelPrices.get(name) ??
    familyPrices.find(([names]) => names.test(id))?.[1] ??
    unknownModelPrice
  );
}

/** Null for a model that isn't in Gemini's price list. */
export function getDatedGeminiPricing(model: string, time = Date.now()): ModelPricing | null {
  // Without a hit the price is undefined. A row without a day gets Infinity, so its price doesn't
  // rise.
  const [, price, rise = Infinity] = geminiPrices.find(([names]) => names.test(model)) ?? [];
  if (!price || time < rise) return price ?? null;
  // A missing cached price stays missing, and calculateCostUsd then takes a tenth of the doubled
  // input price: input at 0.5 becomes 1, its cached part 0.1.
  return {
    inputPer1M: price.inputPer1M * 2,
    outputPer1M: price.outputPer1M * 2,
    cachedInputPer1M: price.cachedInputPer1M && price.cachedInputPer1M * 2,
  };
}

export function calculateCostUsd(
  inputTokens: number,
  outputTokens: number,
  { inputPer1M, outputPer1M, cachedInputPer1M = inputPer1M / 10, isFree }: ModelPricing,
  cachedInputTokens = 0,
): number {
  if (isFree) return 0;
  // Cached tokens are a part of the input, not an addition to it. Kept between 0 and the input,
  // they can't make either share negative.
  const cached = Math.min(Math.max(cachedInputTokens, 0), inputTokens);
  return ((inputTokens - cached) * inputPer1M + cached * cachedInputPer1M + outputTokens * outputPer1M) / 1_000_000;
}

function priceOfOwner({ inputPricePer1M = NaN, outputPricePer1M = NaN }: Partial<ProviderSettings> = {}): ModelPricing | null {
  // A missing price is NaN, which fails this comparison just as a negative one does. So both must
  // be given, and 0 is a valid price.
  if (!(inputPricePer1M >= 0 && outputPricePer1M >= 0)) return null;
  const isFree = inputPricePer1M === 0 && outputPricePer1M === 0;
  return { inputPer1M: inputPricePer1M, outputPer1M: outputPricePer1M, isFree };
}
