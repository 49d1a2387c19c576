/*
 * Keeps running totals of what each provider was paid, one entry for each browser and provider,
 * and adds them up by provider when read. A browser writes new costs under its own key alone,
 * while a reset reaches the entries of all browsers. Totals in the older store count until this
 * browser has an entry of its own for that provider, which then includes them.
 */
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { spendingBrowser } from "./day-spend.ts";
import { providerSpendSchema, type ProviderSpend } from "./meter-state.ts";
import type { TokenUsageRecord } from "./token-usage-record.ts";

type Spends = Readonly<Record<string, ProviderSpend>>;

/** What each provider was paid by each of the owner's browsers, under "browser/provider": his credit is one. */
const ofBrowsers = storedRecord<Spends>({ key: "daravor_provider_spend_of_browsers_v1", schema: entriesByName(providerSpendSchema), initial: {} });
/** By provider, as an earlier version has kept it for this browser alone. */
const ofThisBrowser = storedRecord<Spends>({ key: "daravor_provider_spend_v1", schema: entriesByName(providerSpendSchema), initial: {} });

/** By provider, of all browsers together. */
export const providerSpend = {
  getState(): Spends {
    const known = ofBrowsers.getState();
    // Once add has taken an earlier total into the new store, counting it here again would double
    // it.
    const earlier = Object.entries(ofThisBrowser.getState()).filter(([provider]) => !known[ownKey(provider)]);
    const all: Record<string, ProviderSpend> = {};
    for (const [key, spend] of [...Object.entries(known), ...earlier]) {
      // Earlier keys have no slash: indexOf gives -1, and the slice from 0 keeps the whole name.
      const provider = key.slice(key.indexOf("/") + 1);
      all[provider] = sum(spend, all[provider]);
    }
    return all;
  },
  subscribe: ofBrowsers.subscribe,
  add({ provider, inputTokens, outputTokens, totalTokens, costUsd }: TokenUsageRecord): void {
    const key = ownKey(provider);
    ofBrowsers.update((all) => {
      const before = all[key] ?? ofThisBrowser.getState()[provider] ?? noSpend();
      // The start of the count stays that of the entry, however many calls are added.
      return { ...all, [key]: sum(before, { inputTokens, outputTokens, totalTokens, costUsd, requestCount: 1, resetAt: before.resetAt }) };
    });
  },
  reset(provider: string): void {
    // Entries are set to zero, not removed. The own key is written even where it was missing, or
    // the earlier total would count again.
    ofBrowsers.update((all) => ({ ...all, ...Object.fromEntries([ownKey(provider), ...Object.keys(all).filter((key) => key.endsWith(`/${provider}`))].map((key) => [key, noSpend()])) }));
  },
  clear(): void {
    // Subscribers hear of the other store alone, so this one is emptied first: whoever reads on
    // that news finds both empty.
    ofThisBrowser.update(() => ({}));
    ofBrowsers.update(() => ({}));
  },
};

function ownKey(provider: string): string {
  return `${spendingBrowser()}/${provider}`;
}

function noSpend(): ProviderSpend {
  return { inputTokens: 0, outputTokens: 0, totalTokens: 0, costUsd: 0, requestCount: 0, resetAt: Date.now() };
}

/**
 * The sum takes the earlier resetAt. A missing second part takes over that of the first, so it
 * changes nothing.
 */
function sum(one: ProviderSpend, other: ProviderSpend = { ...noSpend(), resetAt: one.resetAt }): ProviderSpend {
  return {
    inputTokens: one.inputTokens + other.inputTokens,
    outputTokens: one.outputTokens + other.outputTokens,
    totalTokens: one.totalTokens + other.totalTokens,
    costUsd: one.costUsd + other.costUsd,
    requestCount: one.requestCount + other.requestCount,
    resetAt: Math.min(one.resetAt, other.resetAt),
  };
}
