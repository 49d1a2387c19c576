// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { localModelHost } from "#models/local/local-model-host.ts";
import { openWebAiTab } from "#platform/ports.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import type { CouncilTarget, ReviewStudioPrefs } from "../council-types.ts";
import { serverAddressOf } from "../seats/seat-privacy.ts";
import { estimateCouncilCost } from "./council-cost.ts";
import { councilPrefs } from "./council-prefs.ts";
import { listCouncilTargetCatalogue, resolveCouncilTargets } from "./council-targets.ts";
import { recommendCouncilMix } from "./recommend-council-mix.ts";

const initialPrefs = councilPrefs.getState();

// With no tab open, web chats turn up only when chosen, and without installed models there is no
// local seat until a test adds one. The endpoint isn't set back here.
beforeEach(() => {
  openWebAiTab.fill(() => ({ open: false }));
  localModelHost.change({ installedOllamaModels: [], activeOllamaModel: "", ollamaOnline: true });
});

function settingsWith(keys: readonly ProviderId[], more: Partial<AppSettings> = {}): AppSettings {
  const providers = { ...defaultSettings.providers };
  // The record and the entry are both copied, as a key written into defaultSettings would still be
  // there for the tests that follow.
  for (const id of keys) providers[id] = { ...providers[id], apiKey: "a-long-enough-key" };
  return { ...defaultSettings, providers, ...more };
}

const prefsWith = (prefs: Partial<ReviewStudioPrefs>) => ({ ...initialPrefs, ...prefs });
const idsOf = (targets: readonly CouncilTarget[]) => targets.map(({ id }) => id);
/**
 * The model id is the seat's id without what stands before the first colon: "local:gemma4:e4b"
 * gives "gemma4:e4b", so the rules on family and size have a name to judge.
 */
const seat = (id: string, backend = "local_ollama", more: Partial<CouncilTarget> = {}): CouncilTarget => ({
  id, label: id, backend, modelId: id.replace(/^\w+:/, ""), ...more,
});

it("seats whom the owner has chosen, in his order and within the mode", () => {
  const settings = settingsWith(["claude", "openai", "groq"]);
  // "byok:gone" belongs to no seat and drops out without leaving a gap, so Claude comes second and
  // gets the second lens. Claude has a thinking level of its own; the others take the general one.
  const selectedTargetIds = ["byok:groq", "byok:gone", "byok:claude", "byok:openai"];
  const prefs = prefsWith({ selectedTargetIds, targetThinkingLevels: { "byok:claude": "low" }, thinkingLevel: "medium" });
  const { targets, tooltip } = resolveCouncilTargets({ settings, prefs });
  expect(targets).toMatchObject([
    { id: "byok:groq", roleLens: "architecture", thinkingLevel: "medium" },
    { id: "byok:claude", roleLens: "security_dlp", thinkingLevel: "low" },
    { id: "byok:openai", roleLens: "scale_cost" },
  ]);
  expect(tooltip).toBe("1-Click Submit Review with: Groq (medium) + Claude (low) + OpenAI (medium)");
  expect(idsOf(resolveCouncilTargets({ settings, prefs: { ...prefs, mode: "single" } }).targets)).toEqual(["byok:groq"]);
  const nobody = resolveCouncilTargets({ settings: defaultSettings, prefs: initialPrefs });
  expect(nobody).toMatchObject({ targets: [], tooltip: "Click to configure a reviewer model in Review Studio" });
});

it("seats nobody in the cloud where the settings forbid it, not even on the owner's own server there", () => {
  // Claude and the web chat are out by their backend alone. The two servers stay or go by their
  // address, so the calls below swap which of them is public.
  const chosen = { selectedTargetIds: ["byok:claude", "web_ai:gemini", "self_hosted:custom", "lan_ollama:custom"], selfHostedModel: "m", lanOllamaModel: "m" };
  const settings = settingsWith(["claude"], { privacyModeLocalOnly: true });
  const seated = (selfHostedUrl: string, lanOllamaUrl: string) =>
    idsOf(resolveCouncilTargets({ settings, prefs: prefsWith({ ...chosen, selfHostedUrl, lanOllamaUrl }) }).targets);
  expect(seated("https://models.example.com", "192.168.1.20:11434")).toEqual(["lan_ollama:custom"]);
  expect(seated("http://workshop:8080", "http://8.8.8.8:11434")).toEqual(["self_hosted:custom"]);

  // Nothing is chosen here, so the one installed model can only be seated by the mix, which draws
  // on what the privacy filter has left.
  const isSeated = (model: string, ollamaEndpoint: string) => {
    localModelHost.change({ installedOllamaModels: [model], ollamaEndpoint });
    return resolveCouncilTargets({ settings, prefs: initialPrefs }).targets.length === 1;
  };
  expect(isSeated("gemma4:e4b", "http://127.0.0.1:11434")).toBe(true);
  // The address is the same as before: the model's name alone keeps it out.
  expect(isSeated("gpt-oss:120b-cloud", "http://127.0.0.1:11434")).toBe(false);
  expect(isSeated("gemma4:e4b", "https://models.example.com")).toBe(false);
  // Nothing else sets the endpoint back, so the public one would stay for the tests that follow.
  localModelHost.change({ ollamaEndpoint: "http://127.0.0.1:11434" });
});

it.each([
  ["192.168.1.20", "lan_ollama", "http://192.168.1.20:11434/v1"], ["http://tower:11434/api/chat", "lan_ollama", "http://tower:11434/v1"],
  ["models.example.com/v1", "self_hosted_openai", "https://models.example.com/v1"],
] as const)("finds the owner's server at %j", (typed, backend, address) => {
  // Both fields hold the same text, so the backend decides which one is read. A bare address in
  // the network gets http, port 11434 and /v1, an API path gives way to /v1, and a public name
  // gets https.
  expect(serverAddressOf(backend, prefsWith({ lanOllamaUrl: typed, selfHostedUrl: typed }))).toBe(address);
});

it("knows the models of this machine that can review, and keeps a chosen one while the server is busy", () => {
  const installedOllamaModels = ["gemma4:e4b", "qwen3:30b-a3b", "nomic-embed-text"];
  localModelHost.change({ installedOllamaModels, activeOllamaModel: "gemma4:e4b" });
  const prefs = prefsWith({ selectedTargetIds: ["local:gemma4:e4b"] });
  // Lists are compared by length too, which proves that the embedding model was left out. The
  // active model isn't unloaded, as the chat is using it.
  expect(listCouncilTargetCatalogue(defaultSettings, prefs)).toMatchObject([
    { id: "local:gemma4:e4b", unloadAfterReview: false, contextWindowTokens: localModelHost.resolveOptimalLocalNumCtx("gemma4:e4b") },
    { id: "local:qwen3:30b-a3b", unloadAfterReview: true },
  ]);
  localModelHost.change({ ollamaOnline: false });
  // Claude has a key here. If the chosen local seat were dropped while the server is off, no
  // chosen one would be left and the mix would seat Claude instead.
  expect(idsOf(resolveCouncilTargets({ settings: settingsWith(["claude"]), prefs }).targets)).toEqual(["local:gemma4:e4b"]);
});

// In the first case Flash is listed before Argon, yet Argon is seated, as the order of the rules
// outweighs that of the seats. In the second Gemma has taken the family, so Gemini gets in only by
// the filling up. "llama:1b" fails the size rule for local models but not the one for filling up,
// and the rule for models loaded on demand has no size test.
it.each<[string, CouncilTarget[], object[]]>([
  [
    "one for each lens",
    [seat("byok:openai", "openai"), seat("byok:gemini-3.8-flash", "gemini_byok"), seat("byok:claude", "claude"), seat("local:qwen3:8b"), seat("byok:gemini-4-argon", "gemini_byok")],
    [{ id: "local:qwen3:8b", roleLens: "scale_cost" }, { id: "byok:gemini-4-argon", roleLens: "architecture" }, { id: "byok:claude", roleLens: "security_dlp" }],
  ],
  [
    "a family again only to fill up",
    [seat("local:gemma4:e4b"), seat("byok:gemini-4-argon", "gemini_byok")],
    [{ id: "local:gemma4:e4b", roleLens: "scale_cost" }, { id: "byok:gemini-4-argon", roleLens: "ux_edge_cases" }],
  ],
  ["a small model only to fill up, and a tiny one never", [seat("local:llama:1b"), seat("local:qwen:0.5b")], [{ id: "local:llama:1b", roleLens: "architecture" }]],
  ["a tiny one that is loaded on demand", [seat("local:qwen:0.5b", "local_ollama", { unloadAfterReview: true })], [{ id: "local:qwen:0.5b", roleLens: "scale_cost" }]],
])("recommends %s", (_, availableTargets, expected) => {
  const { targets, summary } = recommendCouncilMix({ availableTargets, maxSeats: 8 });
  expect(targets).toMatchObject(expected);
  expect(summary).toContain(`Recommended ${expected.length}-Model Mix: ${targets[0]?.label}`);
});

it("tells the price before anybody is asked", () => {
  const claude = seat("byok:claude", "claude", { label: "Claude", contextWindowTokens: 200_000 });
  // Without a window of its own this seat counts as 32,000 tokens, so Claude sums up and its price
  // is added.
  const local = seat("local:m", "local_ollama", { label: "Local" });
  // 3,500 tokens in and 1,400 out, then 2,400 and 1,000.
  expect(estimateCouncilCost({ planChars: 3600, targets: [local, claude] })).toEqual({
    perLegUsd: { "local:m": 0, "byok:claude": 0.0315 },
    synthesizerUsd: 0.0222,
    totalUsd: 0.0537,
    summaryLine: "Local ($0) + Claude (~$0.032) + Synth (~$0.022)",
  });
  // A single seat has nothing to sum up, so the line has no Synth part.
  expect(estimateCouncilCost({ planChars: 0, targets: [local] })).toMatchObject({ totalUsd: 0, summaryLine: "Local ($0)" });
});
