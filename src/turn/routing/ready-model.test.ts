// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { pause } from "#common/pause.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { providerIds, type AppSettings, type ProviderId } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { startModelServers, type ModelServers } from "../../../tests/world/models/model-servers.ts";
import { quickModel } from "./ready-model.ts";

// With `spy: true` the settings store keeps its real code, and `settingsOf` can still put its own
// settings in place of the stored ones. Code that loads the settings by itself then sees the same
// as the test hands to `quickModel`.
vi.mock("#settings/settings-store.ts", { spy: true });

/**
 * Started anew before each test, because the tests compare the whole list of requests.
 */
let world: ModelServers;
beforeEach(async () => void (world = await startModelServers()));
// Takes back the shortened `AbortSignal.timeout`. The promise of `close` is returned so that the
// next test waits for it.
afterEach(() => {
  vi.restoreAllMocks();
  return world.close();
});

/** Of an owner who chats with this provider, and has these keys. */
function settingsOf(activeProvider: ProviderId, keys: ProviderId[], more: Partial<AppSettings> = {}): AppSettings {
  const { claude, openai, gemini, gateway, ollama } = world.addresses;
  // Three more providers share the address of `openai`. The record type asks for an address for
  // each `ProviderId`, so a new provider doesn't compile until it has one here.
  const addresses: Record<ProviderId, string> = {
    claude, openai, openrouter: openai, groq: openai, deepseek: openai, gemini_byok: gemini, gemini: `${gateway}/v1/ai/chat`, local: ollama,
  };
  const providers = Object.fromEntries(
    providerIds.map((id) => [id, { apiKey: keys.includes(id) ? "k".repeat(20) : "", baseUrl: addresses[id], defaultModel: "" }]),
  ) as AppSettings["providers"];
  // `more` comes last, so a test can replace what stands before it, as the one with "our-own" does
  // with `activeModel`.
  const settings = { ...defaultSettings, providers, activeProvider, activeModel: "", ...more };
  vi.mocked(loadSettings).mockReturnValue(settings);
  return settings;
}

/** Whom the question reaches. */
async function whoAnswers(...owner: Parameters<typeof settingsOf>): Promise<string[]> {
  const settings = settingsOf(...owner);
  world.script.say("[true]");
  const answer = await quickModel(settings)?.({ systemPrompt: "Answer with JSON.", userPrompt: "Is it?", signal: undefined });
  // `quickModel` gives no function for a local chat, and its function may give null: both count as
  // no answer. Where a request went out, the scripted reply must have come back whole.
  expect(answer ?? null).toBe(world.script.requests.length > 0 ? "[true]" : null);
  return world.script.requests.map(({ provider }) => provider);
}

// In the third row both keys are there and Gemini alone is asked, though the owner chats with
// Claude. A local chat asks nobody even with a Claude key, since `quickModel` returns before it
// looks for a model.
it.each<[ProviderId, ProviderId[], string[]]>([
  ["claude", ["claude"], ["claude"]],
  ["gemini", [], ["gateway"]],
  ["claude", ["claude", "gemini_byok"], ["gemini"]],
  ["local", [], []],
  ["local", ["claude"], []],
  ["claude", [], []],
])("asks an owner who chats with %s and has the keys %j: %j", async (active, keys, expected) => {
  expect(await whoAnswers(active, keys)).toEqual(expected);
});

it("lets Claude answer without long thoughts, and meters it", async () => {
  await whoAnswers("claude", ["claude"]);
  expect(world.script.requests[0]?.body).not.toHaveProperty("thinking");
  // The meter is shared by the tests of this file, so only the newest record is looked at.
  expect(tokenUsageMeter.getState().sessionRecords.at(-1)).toMatchObject({ provider: "claude", inputTokens: 20 });
});

it("turns to the chat's own model where its server has no smaller one", async () => {
  // Scripted before `whoAnswers` adds its "[true]": the first request gets the 404, the second one
  // the answer.
  world.script.fail(404, "There is no such model.");
  expect(await whoAnswers("openai", ["openai"], { activeModel: "our-own" })).toEqual(["openai", "openai"]);
  expect(world.script.requests.map(({ body }) => body)).toMatchObject([{ model: "gpt-4o-mini" }, { model: "our-own" }]);
});

it("turns to no other model where the first is slow", async () => {
  // Bound before the spy is set. Looked up inside the mock, `timeout` would be the mock itself and
  // call itself without end.
  const timeout = AbortSignal.timeout.bind(AbortSignal);
  vi.spyOn(AbortSignal, "timeout").mockImplementation((ms) => timeout(ms / 20));
  // Limits are a twentieth as long here, so one of 6000 ms ends after 300 ms, before these 400 ms
  // are over. The answer is then null, and the other two keys stay unused.
  world.script.say("{}", { thinksUntil: pause(400) });
  const settings = settingsOf("claude", ["claude", "gemini_byok", "openai"]);
  expect(await quickModel(settings)?.({ systemPrompt: "Answer with JSON.", userPrompt: "Is it?", signal: undefined })).toBeNull();
  expect(world.script.requests.map(({ provider }) => provider)).toEqual(["gemini"]);
});

// The chat isn't local, so `quickModel` does give a function. It's the call itself that has to end
// without a request, although two keys are there.
it("asks nobody in the cloud where nothing may leave", async () => {
  expect(await whoAnswers("claude", ["claude", "gemini_byok"], { privacyModeLocalOnly: true })).toEqual([]);
});
