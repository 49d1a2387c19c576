// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { localModelHost } from "#models/local/local-model-host.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { AppSettings, ProviderId } from "#settings/app-settings.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { loadSettings, saveSettings } from "#settings/settings-store.ts";
import { routeUnifiedChatIntent } from "./intent-router.ts";
import { pickRouterOllamaModel } from "./local-reasoner.ts";
import { quickModel } from "./ready-model.ts";
import type { UnifiedRouteRequest } from "./route-request.ts";
import { parseRouterVerdict } from "./router-prompt.ts";
import { recallRoutingCorrection, recordRoutingCorrection } from "./routing-memory.ts";

const key = "k".repeat(15);
const verdict = JSON.stringify({ target: "docked_ide", confidence: 0.9, reason: "Code" });

/** The services that answer: part of their address → what they say. All others can't be reached. */
let services: Record<string, unknown>;
let asked: { address: string; headers: Headers; body: string }[];

beforeEach(() => {
  localStorage.clear();
  services = {};
  asked = [];
  vi.stubGlobal("fetch", async (address: string, init: RequestInit) => {
    asked.push({ address, headers: new Headers(init.headers), body: String(init.body) });
    const service = Object.keys(services).find((part) => address.includes(part));
    if (!service) throw new TypeError("Failed to fetch");
    return Response.json(services[service]);
  });
});
afterEach(() => vi.unstubAllGlobals());

function settingsWith(keys: Partial<Record<ProviderId, string>>, more: Partial<AppSettings> = {}): AppSettings {
  const providers = { ...defaultSettings.providers };
  for (const [id, apiKey] of Object.entries(keys) as [ProviderId, string][]) providers[id] = { ...providers[id], apiKey };
  return { ...defaultSettings, providers, ...more };
}

const route = (text: string, more: Partial<UnifiedRouteRequest> = {}) =>
  routeUnifiedChatIntent({ text, settings: defaultSettings, ...more });
const addresses = () => asked.map(({ address }) => new URL(address).host + new URL(address).pathname);

it.each<[string, UnifiedRouteRequest["routeMode"], object]>([
  ["  ", "docked_ide", { target: "vyra_local", cleanedText: "" }],
  ["@Vyra, open my mail", "docked_ide", { target: "vyra_local", cleanedText: "open my mail", confidence: 1 }],
  ["Hey @vyra, open my mail", "docked_ide", { target: "vyra_local", cleanedText: "open my mail" }],
  ["Can you fix the build, @ide?", "vyra_local", { target: "docked_ide", cleanedText: "Can you fix the build?" }],
  ["fix the build @ide", "auto", { target: "docked_ide", cleanedText: "fix the build" }],
  ["@cursor fix the build", "auto", { target: "docked_ide", cleanedText: "fix the build" }],
  ["Cursor, fix the build", "vyra_local", { target: "docked_ide", cleanedText: "fix the build" }],
  ["hey cursor fix the build", "vyra_local", { target: "docked_ide", cleanedText: "fix the build" }],
  ["Cursor jumps when I type", "vyra_local", { target: "vyra_local", cleanedText: "Cursor jumps when I type" }],
  ["@vyrabot open my mail", "docked_ide", { target: "vyra_local", cleanedText: "open my mail" }],
  ["@ide/core is broken", "vyra_local", { target: "vyra_local", cleanedText: "@ide/core is broken" }],
  ["@ide", "docked_ide", { target: "docked_ide", cleanedText: "@ide", reason: "Target Pill locked to Docked IDE" }],
])("%s with %s needs no model", async (text, routeMode, expected) => {
  expect(await route(text, { routeMode, platformName: "Cursor IDE" })).toMatchObject(expected);
  expect(asked).toEqual([]);
});

describe("the models", () => {
  const ollama = (hot: string[], installed: string[]) => ({
    "/api/ps": { models: hot.map((name) => ({ name })) },
    "/api/tags": { models: installed.map((name) => ({ name })) },
  });

  it("asks a loaded local model first, and nobody else", async () => {
    services = { ...ollama(["gemma4:e4b"], []), "/api/chat": { message: { content: verdict } } };
    const answer = await route("fix the login", { settings: settingsWith({ gemini_byok: key }) });
    expect(answer).toMatchObject({ target: "docked_ide", usedReasoningModel: "ollama:gemma4:e4b" });
    expect(addresses()).not.toContainEqual(expect.stringContaining("google"));
  });

  it("asks Gemini with the key in a header, and meters the answer", async () => {
    services = { generateContent: { candidates: [{ content: { parts: [{ text: verdict }] } }], usageMetadata: { promptTokenCount: 300 } } };
    const answer = await route("fix the login", { settings: settingsWith({ gemini: key, groq: key }) });
    expect(answer).toMatchObject({ target: "docked_ide", usedReasoningModel: "byok:gemini-3.5-flash-lite" });
    const { address, headers } = asked.at(-1) ?? expect.fail("Nobody was asked.");
    expect(address).not.toContain(key);
    expect(headers.get("x-goog-api-key")).toBe(key);
    expect(tokenUsageMeter.getState().sessionRecords.at(-1)).toMatchObject({ provider: "gemini_byok", inputTokens: 300 });
  });

  it("has a local model loaded for the next message, unless the machine is hot", async () => {
    const { thermal } = localModelHost.getProfile();
    services = { ...ollama([], ["qwen3.5:4b"]), generateContent: { candidates: [{ content: { parts: [{ text: verdict }] } }] } };
    const settings = settingsWith({ gemini_byok: key });
    localModelHost.change({ estimatedVramGb: 8, thermal: { ...thermal, gpuTempC: 90, thermalState: "hot" } });
    await route("fix the login", { settings });
    localModelHost.change({ thermal: { ...thermal, gpuTempC: 50, thermalState: "cool" } });
    const lookedUp = addresses().length;
    await route("fix the login", { settings });
    await vi.waitFor(() => expect(addresses().slice(lookedUp)).toContain("127.0.0.1:11434/api/generate"));
    expect(addresses().slice(0, lookedUp)).not.toContain("127.0.0.1:11434/api/generate");
  });

  it("asks the first other provider with a usable key, with a small model", async () => {
    services = { "/chat/completions": { choices: [{ message: { content: verdict } }] } };
    const settings = settingsWith({ gemini: key.slice(1), openai: key, deepseek: key });
    const asksWith = async (defaultModel: string) => {
      const providers = { ...settings.providers, openai: { ...settings.providers.openai, defaultModel } };
      return (await route("fix the login", { settings: { ...settings, providers } })).usedReasoningModel;
    };
    expect([await asksWith(""), await asksWith("gpt-5.4-mini"), await asksWith("gpt-4.1-mini")])
      .toEqual(["byok:openai/gpt-4o-mini", "byok:openai/gpt-4o-mini", "byok:openai/gpt-4.1-mini"]);
  });

  it("loads a local model when nobody else answers, and asks no cloud where that is forbidden", async () => {
    services = { ...ollama([], ["qwen3.5:4b"]), "/api/chat": { response: verdict } };
    const settings = settingsWith({ gemini_byok: key, openai: key }, { strictLocalOnlyMode: true });
    expect((await route("fix the login", { settings })).usedReasoningModel).toBe("ollama:qwen3.5:4b");
    expect(addresses().filter((address) => !address.startsWith("127.0.0.1"))).toEqual([]);
    expect(await quickModel(settings)?.({ systemPrompt: "", userPrompt: "", signal: undefined })).toBeNull();
    expect(addresses().filter((address) => !address.startsWith("127.0.0.1"))).toEqual([]);
  });

  it("asks no model that Ollama only passes on where nothing may leave", async () => {
    services = { ...ollama(["qwen3-vl:235b-cloud"], []), "/api/chat": { response: verdict } };
    localModelHost.change({ activeOllamaModel: "", installedOllamaModels: [] });
    saveSettings({ ...loadSettings(), privacyModeLocalOnly: true });
    const { providers } = settingsWith({ groq: key });
    const settings = { ...defaultSettings, providers: { ...providers, local: { ...providers.local, defaultModel: "" } }, privacyModeLocalOnly: true };
    const answer = await route("fix the login", { settings });
    saveSettings({ ...loadSettings(), privacyModeLocalOnly: false });
    expect(answer).toMatchObject({ target: "ask_user", noRouterOnline: true });
    expect(addresses()).not.toContain("127.0.0.1:11434/api/chat");
  });

  it("leaves it to the owner when there is none", async () => {
    expect(await route("fix the login")).toMatchObject({ target: "ask_user", confidence: 0, noRouterOnline: true });
    const customReasoner = () => Promise.reject(new Error("busy"));
    expect(await route("fix it", { customReasoner })).toMatchObject({ target: "ask_user", reason: expect.stringContaining("unavailable") });
  });
});

it.each<[string, object]>([
  ['```json\n{"target":" DOCKED_IDE","confidence":"0.9"}\n```', { target: "docked_ide", confidence: 0.9, reason: "Classified by semantic reasoning." }],
  ['<think>{"target":"docked_ide"}</think>{"target":"vyra_local","confidence":1.7}', { target: "vyra_local", confidence: 1 }],
  ['{"target":"vyra_local","reason":"Hm"}', { target: "ask_user", confidence: 0.5, reason: "Low confidence (50%) — Hm" }],
  ['{"target":"vyra_local","confidence":null}', { target: "ask_user", confidence: 0 }],
  ['{"target":"both","confidence":1}', { target: "ask_user", reason: expect.stringContaining("uncertain") }],
  ["The IDE.", { target: "ask_user", confidence: 0 }],
])("reads %s", (raw, expected) => expect(parseRouterVerdict(raw, " text ", "m")).toMatchObject({ cleanedText: "text", ...expected }));

it.each([
  [["nomic-embed-text", "gemma4:e4b"], ["qwen3.5:4b"], "", { modelId: "gemma4:e4b", isHot: true }],
  [[], ["llama3:70b", "qwen3.5:4b"], "llama3:70b", { modelId: "qwen3.5:4b", isHot: false }],
  [[], ["llama3:70b"], "", { modelId: "llama3:70b", isHot: false }],
  [["nomic-embed-text"], [], "gemma4:e4b", { modelId: "gemma4:e4b", isHot: false }],
  [["nomic-embed-text"], [], "", { modelId: "nomic-embed-text", isHot: true }],
  [[], [], "", null],
])("of the loaded %j and the installed %j picks the right one", (hotModels, installedModels, preferredModel, pick) => {
  expect(pickRouterOllamaModel({ hotModels, installedModels, preferredModel })).toEqual(pick);
});

it("remembers whom the owner chose, and tells the model", async () => {
  const choose = (promptText: string, chosenTarget: "vyra_local" | "docked_ide") =>
    recordRoutingCorrection({ promptText, chosenTarget, platformKind: "zerudoravoz" });
  await choose("open the chrome settings", "docked_ide");
  for (let count = 0; count < 80; count++) await choose(`message ${count}`, "docked_ide");
  expect(await recallRoutingCorrection("open the chrome settings")).toBeNull();
  await choose("open the chrome settings", "docked_ide");
  await choose("open the chrome settings", "vyra_local");
  expect(await recallRoutingCorrection("please open chrome")).toMatchObject({ chosenTarget: "vyra_local", localOnly: true });
  for (const text of ["ope", "do it"]) expect(await recallRoutingCorrection(text)).toBeNull();

  const invoke = vi.fn(async () => ({ ok: true }));
  setShellBridge({ invoke } as Partial<ShellBridge> as ShellBridge);
  const [{ id: docId }] = [await choose("open the chrome settings", "docked_ide"), await choose("open the chrome settings", "vyra_local")];
  expect(invoke).toHaveBeenLastCalledWith("recall:fts5-delete", { docId });
  setShellBridge(null);

  const customReasoner = vi.fn(async () => verdict);
  await route("please open chrome", { customReasoner });
  expect(customReasoner).toHaveBeenCalledWith(expect.anything(), expect.stringContaining('explicitly preferred "vyra_local"'));
});
