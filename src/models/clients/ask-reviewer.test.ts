// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { providerIds, type AppSettings, type ProviderId } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { startModelServers, type ModelServers } from "../../../tests/world/models/model-servers.ts";
import { tokenUsageMeter } from "../metering/token-usage-meter.ts";
import { askReviewer, type ReviewerQuestion } from "./ask-reviewer.ts";

// With `spy` the module keeps its real behaviour, but `loadSettings` can be given a result for
// each test.
vi.mock("#settings/settings-store.ts", { spy: true });

let world: ModelServers;
// `settle` reads the servers' addresses, so they must have started before it runs.
beforeEach(async () => {
  world = await startModelServers();
  settle({});
});
afterEach(() => world.close());

/**
 * Makes `loadSettings` give the default settings with every provider pointed at a test server.
 * Each call replaces the result of the one before, so `settle({})` also takes back earlier
 * changes.
 */
function settle(changes: Partial<AppSettings>): void {
  const { openai, claude, gemini, gateway, ollama } = world.addresses;
  // Four providers share one server. The `Record` type demands an address for each provider id, so
  // a new one can't be forgotten here.
  const addresses: Record<ProviderId, string> = {
    openai, openrouter: openai, groq: openai, deepseek: openai, claude, gemini_byok: gemini, gemini: `${gateway}/v1/ai/chat`, local: ollama,
  };
  const providers = Object.fromEntries(
    providerIds.map((id) => [id, { apiKey: "key", baseUrl: addresses[id], defaultModel: "" }]),
  ) as AppSettings["providers"];
  vi.mocked(loadSettings).mockReturnValue({ ...defaultSettings, providers, ...changes });
}

/**
 * The prompt names the provider, so that a scripted answer can be tied to its request even when
 * several run at once.
 */
const ask = (provider: ProviderId, question: Partial<ReviewerQuestion> = {}) =>
  askReviewer({ provider, system: "You review.", prompt: `Plan of ${provider}`, thinkingLevel: "high", ...question });

it("asks several at once, beside the reply that the chat shows", async () => {
  tokenUsageMeter.startStreamTracking("claude", "chat", "Hello");
  // Kept to compare by identity at the end: the reviewers' calls must leave the chat's live stream
  // untouched.
  const { liveStream } = tokenUsageMeter.getState();
  const providers = ["claude", "openai", "gemini_byok", "gemini"] as const;
  // No answer comes before all four requests have arrived. Asked one after another, the first
  // would hold up the rest until this wait timed out.
  const thinksUntil = vi.waitUntil(() => world.script.requests.length === providers.length);
  for (const provider of providers) world.script.say(`Answer to ${provider}`, { to: `Plan of ${provider}`, thinksUntil, pauseMs: 50 });
  const answers = await Promise.all(providers.map((provider) => ask(provider)));
  for (const [index, provider] of providers.entries()) {
    const answer = answers[index];
    expect(answer).toMatchObject({ ok: true, text: `Answer to ${provider}`, usage: { provider, inputTokens: 20, outputTokens: 3 } });
    expect(answer?.ok && answer.usage.durationMs).toBeGreaterThan(100);
  }
  expect(tokenUsageMeter.getState().liveStream).toBe(liveStream);
  // Sorted, because the order of arrival isn't fixed. A body that holds "high" is reduced to true;
  // any other is kept whole. Claude's has no such word but a thinking budget of 24,000 tokens,
  // which leaves 12,000 of its 36,000 for the answer.
  expect(world.script.requests.map(({ provider, body }) => [provider, JSON.stringify(body).includes('"high"') || body]).sort()).toEqual([
    ["claude", expect.objectContaining({ thinking: { type: "enabled", budget_tokens: 24_000 }, max_tokens: 36_000 })],
    ["gateway", true], ["gemini", true], ["openai", true],
  ]);
  // The meter is shared by the tests of this module, so the chat's tracking is ended here.
  tokenUsageMeter.cancelStreamTracking();
});

it("keeps apart what a model thinks and what it says", async () => {
  const parts = [{ text: "Let me see.", thought: true }, { text: "All well." }];
  // The 4 thought tokens are added to the 3 of the answer, which makes 7 for the output. The 40
  // cached ones are already part of the 90 and aren't added again.
  const usageMetadata = { promptTokenCount: 90, cachedContentTokenCount: 40, candidatesTokenCount: 3, thoughtsTokenCount: 4 };
  const event = { candidates: [{ content: { parts }, finishReason: "STOP" }], usageMetadata };
  vi.stubGlobal("fetch", async () => new Response(`data: ${JSON.stringify(event)}\n\n`));
  const onThought = vi.fn();
  expect(await ask("gemini_byok", { onThought })).toMatchObject({
    text: "All well.", thoughts: "Let me see.", cachedTokens: 40, thoughtTokens: 4, usage: { inputTokens: 90, outputTokens: 7 },
  });
  // Only the part marked as a thought is passed on, not the answer.
  expect(onThought).toHaveBeenCalledExactlyOnceWith("Let me see.");
  vi.unstubAllGlobals();
});

// The first row matters most: a verdict weighed in thought must not be read as the one given. In
// the last the thought is never closed, so the text is empty, yet the call still counts as ok.
it.each([
  ["<think>VERDICT: APPROVED?</think>\nVERDICT: REJECTED", "VERDICT: REJECTED"],
  ["<|channel>thought Hm.<channel|>Fine", "Fine"],
  ["<think>Hm.", ""],
])("takes no thought for the answer where a model thinks aloud: %j", async (said, text) => {
  world.script.say(said);
  expect(await ask("openai")).toMatchObject({ ok: true, text });
});

it("asks again without the wish to think where a model can't be told", async () => {
  // The refusal names the argument, and the second request goes out without it. That request must
  // still carry the key from the question, not the stored one.
  world.script.fail(400, "Unrecognized request argument supplied: reasoning_effort").say("Fine");
  expect(await ask("openai", { apiKey: "profile" })).toMatchObject({ ok: true, text: "Fine" });
  expect(world.script.requests).toMatchObject([{ body: { reasoning_effort: "high" } }, { headers: { authorization: "Bearer profile" } }]);
  expect(world.script.requests[1]?.body).not.toHaveProperty("reasoning_effort");
});

it("leaves the owner's machine only where he allows it, and stops at once", async () => {
  settle({ privacyModeLocalOnly: true });
  const refused = { ok: false, isAborted: false, error: expect.stringMatching(/local models only/) };
  expect(await ask("claude")).toMatchObject(refused);
  // The provider "local" isn't enough by itself: an address elsewhere is refused, and so is a
  // model whose name ends in "-cloud", even at the local address.
  expect(await ask("local", { baseUrl: "https://models.example.com/v1", model: "m" })).toMatchObject(refused);
  expect(await ask("local", { model: "gpt-oss:120b-cloud" })).toMatchObject(refused);
  // The refusals come before anything is sent to the test servers.
  expect(world.script.requests).toEqual([]);

  settle({});
  world.script.say("one two three four", { pauseMs: 50 });
  const stop = new AbortController();
  // Stops at the first piece of text. The answer keeps that "one", and `isAborted` tells the stop
  // from a failure.
  const answer = await ask("openai", { signal: stop.signal, onText: () => stop.abort() });
  expect(answer).toMatchObject({ ok: false, isAborted: true, text: "one" });
});

// The settings hold "key" for the local provider too, but the question names another address. An
// empty key then means no authorization header at all, while a key that comes with the question is
// sent.
it("takes the stored key to no other server", async () => {
  world.script.say("Fine").say("Fine");
  const baseUrl = `${world.addresses.openai}/v1`;
  for (const apiKey of ["", "its-own"]) expect(await ask("local", { apiKey, baseUrl, model: "m" })).toMatchObject({ ok: true });
  expect(world.script.requests.map(({ headers }) => headers["authorization"])).toEqual([undefined, "Bearer its-own"]);
});

it("ends a model that writes without end, and keeps what it has said", async () => {
  // Each event carries 60,000 characters, so the twenty would make 1,200,000. The text is cut at
  // 300,000, which is reached with the fifth.
  const event = `data: ${JSON.stringify({ choices: [{ delta: { content: "again ".repeat(10_000) } }] })}\n\n`;
  vi.stubGlobal("fetch", async () => new Response(event.repeat(20)));
  const answer = await ask("openai");
  // Put back before the checks, so that a failing one doesn't leave `fetch` replaced.
  vi.unstubAllGlobals();
  expect(answer).toMatchObject({ ok: false, isAborted: false, error: expect.stringContaining("without end") });
  expect(answer.text.length).toBe(300_000);
});
