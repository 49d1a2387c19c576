// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { takeOwnersNews } from "#platform/storage/owners-store.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { addToDaySpend, costOfToday, daySpend } from "./day-spend.ts";
import { fetchOpenRouterBalance } from "./openrouter-balance.ts";
import { estimateTokens, TokenUsageMeter, type FinishedStream } from "./token-usage-meter.ts";

/**
 * Round prices and a credit of 10 dollars let the expected costs be worked out by hand.
 */
const settings = {
  providers: {
    ...defaultSettings.providers,
    claude: { ...defaultSettings.providers.claude, inputPricePer1M: 1, outputPricePer1M: 10, creditBalanceUsd: 10 },
  },
};
/**
 * By the estimate of 3.8 characters a token, the input makes 10 tokens and the output 11.
 */
const reply: FinishedStream = {
  provider: "claude",
  model: "claude-sonnet-4-6",
  settings,
  estimatedInputText: "x".repeat(38),
  outputText: "x".repeat(39),
};
/**
 * Costs 0.5 × 1 + 0.2 × 10 = 2.5 dollars, the figure behind most sums below.
 */
const exact = { ...reply, exactInputTokens: 500_000, exactOutputTokens: 200_000 };

function startMeter(): TokenUsageMeter {
  const meter = new TokenUsageMeter();
  meter.start();
  return meter;
}

// Emptying the storage also removes the billing flag, so the first meter a test starts erases the
// stored records and provider totals once more. The fixed time makes days and durations
// predictable.
beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers({ now: new Date("2026-06-01") });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it("estimates the tokens of a text", () => {
  // Parts of a token round up: 39 characters are 10.26 tokens and count as 11, while an empty text
  // stays at 0.
  expect([0, 1, 38, 39].map((length) => estimateTokens("x".repeat(length)))).toEqual([0, 1, 10, 11]);
});

it("adds up what the owner's browsers have spent today", () => {
  const spent = { day: new Date().toDateString(), costUsd: 2 };
  // Of these entries only firefox's 2 dollars count: the phone's bear another day, and the bare
  // number is no spend at all. With 0.25 and 0.5 from here that makes 2.75.
  takeOwnersNews({ texts: { daravor_spend_of_browsers_v1: JSON.stringify({ firefox: spent, phone: { ...spent, day: "Sun May 31 2026" }, partTimes: 1 }) } });
  for (const costUsd of [0.25, 0.5]) addToDaySpend(costUsd);
  expect(costOfToday(daySpend.getState())).toBe(2.75);
});

it("counts a provider's credit over all the owner's browsers", () => {
  const meter = startMeter();
  meter.finishStreamTracking(exact);
  const [ofThis] = Object.values(meter.getState().providerSpend);
  // This browser's 2.5 and firefox's 3 leave 4.5 of the 10 dollars. Had the reset below touched
  // this browser's entry alone, 7 would be left instead of 10.
  takeOwnersNews({ texts: { daravor_provider_spend_of_browsers_v1: JSON.stringify({ "this/claude": ofThis, "firefox/claude": { ...ofThis, costUsd: 3 } }) } });
  expect(meter.getBurnSummary("claude", "", settings).remainingCreditsUsd).toBe(4.5);
  meter.resetProviderSpend("claude");
  expect(meter.getBurnSummary("claude", "", settings).remainingCreditsUsd).toBe(10);
});

it("follows a reply while it streams, then records it", () => {
  const meter = startMeter();
  meter.updateStreamProgress("nothing streams yet");
  expect(meter.getState().liveStream.active).toBe(false);

  meter.startStreamTracking("claude", reply.model, "x".repeat(38));
  // Two seconds for 76 characters, which are 20 tokens, give 10 tokens a second.
  vi.advanceTimersByTime(2000);
  meter.updateStreamProgress("x".repeat(76));
  expect(meter.getState().liveStream).toMatchObject({ estimatedInputTokens: 10, liveOutputTokens: 20, tokensPerSecond: 10 });
  // The running reply already counts as a request, with its 10 tokens in and 20 out.
  expect(meter.getBurnSummary("claude", reply.model, settings)).toMatchObject({
    sessionTotalTokens: 30, sessionRequests: 1, providerTotalTokens: 30, providerRequests: 1, lastTokensPerSecond: 10,
  });
  expect(meter.getBurnSummary("openai", "gpt-4o", settings)).toMatchObject({ sessionTotalTokens: 0, sessionRequests: 1, providerRequests: 0 });

  const listener = vi.fn();
  meter.subscribe(listener);
  // Only the output count is exact here, so the input stays an estimate and the record isn't
  // marked as exact. 30 tokens in two seconds make 15 a second.
  const record = meter.finishStreamTracking({ ...reply, exactOutputTokens: 30 });
  expect(record).toMatchObject({
    id: expect.stringMatching(/^tok_\d{13}_[0-9a-z]{4}$/),
    inputTokens: 10, outputTokens: 30, totalTokens: 40, durationMs: 2000, tokensPerSecond: 15, exactFromApi: false,
  });
  expect(listener).toHaveBeenLastCalledWith(meter.getState());
  expect(meter.getState()).toMatchObject({ liveStream: { active: false, startedAt: 0 }, sessionRecords: [record], records: [record] });
  // No stream is active any more, so the duration falls back to 1000 ms.
  expect(meter.finishStreamTracking(exact)).toMatchObject({ durationMs: 1000, exactFromApi: true, costUsd: 2.5 });
});

it("says how far the owner's credit reaches", () => {
  const meter = startMeter();
  const summary = () => meter.getBurnSummary("claude", reply.model, settings);
  expect(summary()).toMatchObject({
    providerName: "Claude", avgTokensPerTurn: 0, avgCostPerTurnUsd: 0.0052, tokensPerHour: 0, percentCreditsRemaining: 100, estimatedHoursRemaining: null,
  });
  // Together with the next step this makes exactly half an hour, and leaves the first record one
  // second short of five minutes old.
  vi.advanceTimersByTime(25 * 60_000 + 1000);
  meter.finishStreamTracking(exact);
  vi.advanceTimersByTime(5 * 60_000 - 1000);
  meter.recordAuxiliaryUsage({ model: "gemini-3.8-flash", fixedCostUsd: 1 });
  // Both calls make 700,175 tokens and 3.5 dollars. Over five minutes that is 140,035 and 0.7 a
  // minute, over the half hour 1,400,350 and 7 an hour. The credit loses only Claude's 2.5, as the
  // other dollar went to Gemini, and 7.5 pays for three more such turns.
  expect(summary()).toMatchObject({
    tokensPerMinute: 140_035, costPerMinuteUsd: 0.7, tokensPerHour: 1_400_350, costPerHourUsd: 7,
    remainingCreditsUsd: 7.5, percentCreditsRemaining: 75, estimatedTurnsRemaining: 3, estimatedHoursRemaining: 7.5 / 7,
  });
  // After twenty idle minutes both rates are 0, though the session still holds its records.
  vi.advanceTimersByTime(20 * 60_000);
  expect(summary()).toMatchObject({ tokensPerMinute: 0, costPerHourUsd: 0, creditBudgetUsd: 10 });
  expect(meter.getBurnSummary("openai", "gpt-4o", settings).remainingCreditsUsd).toBeNull();
});

describe("what is stored", () => {
  it("lasts, sums up over windows, and is reset for one provider alone", () => {
    // Two meters over the same storage play two windows: each has a session of its own, while
    // records and spend are shared.
    const [one, other] = [startMeter(), startMeter()];
    one.finishStreamTracking(exact);
    other.finishStreamTracking(exact);
    other.recordAuxiliaryUsage({ model: "gemini-3.8-flash" });
    const next = startMeter();
    expect(next.getState()).toMatchObject({
      sessionRecords: [],
      records: [{ provider: "claude" }, { provider: "claude" }, { provider: "gemini", inputTokens: 25, outputTokens: 150 }],
      providerSpend: { claude: { requestCount: 2, costUsd: 5, totalTokens: 1_400_000 } },
    });
    // The reset empties Claude's total but keeps its entry, and leaves Gemini's numbers alone.
    other.resetProviderSpend("claude");
    expect(other.getState()).toMatchObject({
      sessionRecords: [{ provider: "gemini" }],
      records: [{ provider: "gemini" }],
      providerSpend: { claude: { requestCount: 0, costUsd: 0 }, gemini: { requestCount: 1 } },
    });
  });

  it("is at most 500 records, and is erased once where billing has changed", () => {
    const meter = startMeter();
    for (let call = 0; call < 502; call++) {
      // Gives each record a time of its own, so that their order by time is definite.
      vi.advanceTimersByTime(1);
      meter.recordAuxiliaryUsage({ model: `call-${call}` });
    }
    expect(startMeter().getState().records).toHaveLength(500);
    // Calls 0 to 501 were made, so the two oldest are gone and the newest comes first.
    expect(startMeter().getBurnSummary("gemini", "", settings).recentRecords[0]?.model).toBe("call-501");
    // Without the flag, the next start takes billing as changed and erases everything once.
    localStorage.removeItem("vyra_v4_post_6msg_window_billing_reset");
    expect(startMeter().getState()).toMatchObject({ records: [], providerSpend: {} });
  });
});

it.each([
  [" ", null, { ok: false, error: "No OpenRouter API key configured." }],
  ["sk", new Response('{"data":{"total_credits":10,"total_usage":2.123456}}'), { ok: true, remainingUsd: 7.8765, totalCredits: 10, totalUsage: 2.123456 }],
  ["sk", new Response("{}", { status: 401 }), { ok: false, error: "OpenRouter returned 401" }],
  ["sk", new Response("<html>"), { ok: false, error: "Failed to query OpenRouter credits." }],
])("OpenRouter's balance with the key '%s'", async (key, answer, expected) => {
  const fetch = vi.fn(async () => answer);
  vi.stubGlobal("fetch", fetch);
  expect(await fetchOpenRouterBalance(key)).toEqual(expected);
  // The blank key has no answer to give, as it must be turned down before a request is made.
  if (answer) {
    const call = ["https://openrouter.ai/api/v1/credits", expect.objectContaining({ headers: { Authorization: "Bearer sk" } })];
    expect(fetch).toHaveBeenCalledWith(...call);
  }
});
