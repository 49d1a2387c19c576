// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { LlamaCppInstallResult } from "#common/operations/local-model-operations.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { startModelServers, type ModelServers } from "../../../../../tests/world/models/model-servers.ts";
import { toasts } from "../../../kit/overlays/show-toast.ts";
import { answerWith } from "../providers/provider-changes.ts";
import { setUpLlamaCppEngine } from "./engine-setup.ts";
import {
  cancelModelSetup, chooseLocalModel, deleteLocalModel, runLocalLiveCheck, runOneClickModelSetup, swapModels,
} from "./local-brain-actions.ts";
import { localBrain, patchLocalBrain } from "./local-brain-state.ts";
import { resumeModelSetup } from "./resume-model-setup.ts";
import { modelsAddressOf, scanLocalModelServer } from "./scan-model-server.ts";
import { setupUnderWay } from "./setup-under-way.ts";

/**
 * The model that the test world's Ollama has at the start.
 */
const installed = "qwen2.5-coder:7b";
let world: ModelServers;

beforeEach(async () => {
  world = await startModelServers();
  // Comes before the scan, which reads the server's address from the settings.
  await useServer(`${world.addresses.ollama}/v1/`);
  // The host is shared by the tests of this file, so a model chosen in one would otherwise carry
  // over into the next.
  localModelHost.updateConfig({ activeOllamaModel: "", recommendedOllamaModel: "gemma4:e2b", userOverrideModel: "" });
  patchLocalBrain({ swap: null, status: "", serverModels: [], obstacle: null });
  // Comes last, to fill the state just cleared with what the new servers list.
  await scanLocalModelServer();
});
afterEach(() => world.close());

/**
 * Starts the chats in the cloud, so that a test can tell whether a local model has taken them
 * over. The local default is named though it isn't installed.
 */
function useServer(baseUrl: string) {
  return updateSettings((settings) => ({
    ...settings,
    activeProvider: "openai",
    activeModel: "gpt-5.4",
    providers: { ...settings.providers, local: { apiKey: "", baseUrl, defaultModel: "gemma4:e4b-it-qat" } },
  }));
}

const lastToast = () => toasts.getState().at(-1)?.text;
const chatModel = () => `${loadSettings().activeProvider} ${loadSettings().activeModel}`;

describe("the scan", () => {
  it("finds the owner's Ollama, and counts each model once", async () => {
    // Ollama's own list and the one under /v1/models both name this model. Counted apart they
    // would make 2.
    expect(localBrain.getState()).toMatchObject({
      status: "✅ Found 1 model(s) installed on your computer/server.", serverModels: [installed], isScanning: false,
    });
    expect(localModelHost.getProfile().ollamaEndpoint).toBe(world.addresses.ollama);
  });

  it("says where nobody answered", async () => {
    // With the servers gone, neither the host's Ollama nor the address given below can answer.
    await world.close();
    // An address given here goes before the saved one. Its slash at the end is dropped, as the
    // expected text shows.
    await scanLocalModelServer("http://127.0.0.1:1/");
    expect(localBrain.getState()).toMatchObject({ serverModels: [], status: expect.stringContaining("responded at http://127.0.0.1:1. Start") });
  });

  // With or without /v1 at its end, the base leads to the same address.
  it.each([["http://pc:1234/v1", "http://pc:1234/v1/models"], ["http://pc:1234", "http://pc:1234/v1/models"]])("asks %s", (base, address) => {
    expect(modelsAddressOf(base)).toBe(address);
  });
});

// The settings name gemma4:e4b-it-qat, which isn't installed, so the check has to arrive at the
// model that is.
it("tests an installed model, not the one that the settings name before there is any", async () => {
  world.script.say("Online.");
  await runLocalLiveCheck();
  // The time taken differs from run to run, so the pattern accepts any number of milliseconds.
  expect(localBrain.getState().status).toMatch(/^✅ Verified qwen2\.5-coder:7b in \d+ms \(\$0\.00\): "Online\."$/);
});

describe("choosing a model", () => {
  it("asks what becomes of the installed one, and swaps", async () => {
    await chooseLocalModel("gemma4:e2b", "Standard PC");
    // An empty setup shows that the choice alone downloads nothing.
    expect(localBrain.getState()).toMatchObject({ setup: null, swap: { targetModelId: "gemma4:e2b", previousModelId: installed } });
    await swapModels("delete_from_disk");
    expect([...world.ollama.installed]).toEqual(["gemma4:e2b"]);
    // The deleted model is struck from the server's list at once. The new one isn't in it yet,
    // since that list is filled by a scan.
    expect(localBrain.getState()).toMatchObject({ setup: null, swap: null, serverModels: [] });
    expect(chatModel()).toBe("local gemma4:e2b");
  });

  it("takes the current one into use at once", async () => {
    // Capitals make no difference to the comparison, and what gets saved is the installed
    // spelling.
    await chooseLocalModel(installed.toUpperCase(), "");
    expect(chatModel()).toBe(`local ${installed}`);
    expect(loadSettings().providers.local).toMatchObject({ enabled: true, defaultModel: installed });
    expect(localModelHost.getProfile()).toMatchObject({ userOverrideModel: installed, llmMode: "local_llm" });
  });

  it("sends the chats to Ollama when the owner's own server lacks the model", async () => {
    // Nobody answers at this address, so the scan lists no server models, while the host keeps the
    // Ollama it knew. The model then counts as being in Ollama alone, and the address in the
    // settings moves there.
    await useServer("http://127.0.0.1:1/v1");
    await scanLocalModelServer();
    await answerWith("local", installed);
    expect(loadSettings().providers.local.baseUrl).toBe(`${world.addresses.ollama}/v1`);
  });
});

describe("a set-up", () => {
  it("for one kind of work leaves the chats as they are", async () => {
    // First case, chats in the cloud: the new model becomes the local default and nothing more.
    await runOneClickModelSetup("qwen3-vl:2b", undefined, false);
    expect(chatModel()).toBe("openai gpt-5.4");
    expect(loadSettings().providers.local.defaultModel).toBe("qwen3-vl:2b");

    // Second case, chats on a local model: that one stays the default and the host's active model
    // too, though gemma4:e2b is now installed.
    await answerWith("local", installed);
    await runOneClickModelSetup("gemma4:e2b", undefined, false);
    expect([chatModel(), loadSettings().providers.local.defaultModel, localModelHost.getProfile().activeOllamaModel]).toEqual([`local ${installed}`, installed, installed]);
  });

  it("leaves the chats with what the owner has chosen for them during the download", async () => {
    // Not awaited yet, so that the owner's choice on the next line falls into the download.
    const setup = runOneClickModelSetup("gemma4:e2b");
    await answerWith("claude", "claude-sonnet");
    await setup;
    // The download still counts as a success, though its model doesn't get the chats.
    expect([chatModel(), localBrain.getState().status]).toEqual(["claude claude-sonnet", expect.stringContaining("✅ Installed")]);
  });

  it("goes on after the page was left in the middle, and ends with the model in use", async () => {
    const setup = runOneClickModelSetup("missing:1b");
    // Can be read without waiting, because the record is written before the set-up first awaits
    // something.
    const left = setupUnderWay.getState();
    await setup;
    expect([left, setupUnderWay.getState()]).toEqual([expect.objectContaining({ model: "missing:1b", isMadeActive: true }), null]);
    // Puts the record back as a page left in the middle would have kept it, but with a model that
    // can be downloaded.
    setupUnderWay.update(() => left && { ...left, model: "gemma4:e2b" });
    await resumeModelSetup();
    // The chats are still with the model noted in the record, so the resumed one may take them
    // over.
    expect([chatModel(), setupUnderWay.getState()]).toEqual(["local gemma4:e2b", null]);
  });

  it("that fails or is stopped changes nothing, and says why", async () => {
    await runOneClickModelSetup("missing:1b");
    expect(lastToast()).toContain("file does not exist");
    // Slows the download down, so that there is a middle in which to stop it.
    world.ollama.pullPauseMs = 50;
    const stopped = runOneClickModelSetup("gemma4:e2b");
    // Waits until the download is well under way, or the stop might come before it has begun.
    await expect.poll(() => localBrain.getState().setup?.percent).toBe(57);
    cancelModelSetup();
    // A stop doesn't reject: the set-up ends in the ordinary way, with a status that says so.
    await stopped;
    expect(localBrain.getState()).toMatchObject({ setup: null, status: expect.stringContaining("Stopped the download of gemma4:e2b") });
    expect(chatModel()).toBe("openai gpt-5.4");
  });
});

describe("the engine for sparse models", () => {
  // Vulkan without CUDA is what the status names as "(Vulkan GPU)" in the row with a release.
  const engine: LlamaCppInstallResult = {
    ok: true, installed: true, binaryPath: "/opt/llama-server", installDir: "/opt", version: "9001", devices: [],
    hasCuda: false, hasVulkan: true, hasCpuMoeFlag: true, installSource: "official_release",
  };
  // The bridge is shared as well, and the other tests of this file run without a shell.
  afterEach(() => setShellBridge(null));

  // Whether there is no shell, a good answer or a rejected call, the outcome must reach the
  // status, and engineSetup must be empty again.
  it.each<[string, Partial<ShellBridge> | null, string]>([
    ["no shell", null, "⚠️ llama.cpp setup failed: The desktop runtime is required to install llama.cpp."],
    ["a release", { llamaCppInstallEngine: async () => engine }, "✅ llama.cpp --cpu-moe installed at /opt/llama-server (Vulkan GPU)"],
    ["a lost shell", { llamaCppInstallEngine: () => Promise.reject(new Error("gone")) }, "⚠️ llama.cpp setup error: gone"],
  ])("with %s", async (_case, shell, status) => {
    setShellBridge(shell as ShellBridge | null);
    await setUpLlamaCppEngine();
    expect(localBrain.getState()).toMatchObject({ status, engineSetup: null });
  });

  it("comes with a sparse model and loads it, and makes room for any other", async () => {
    const calls: string[] = [];
    const note = <Answer>(name: string, answer: Answer) => async () => (calls.push(name), answer);
    setShellBridge({
      llamaCppInstallEngine: note("install", engine),
      llamaCppServeModel: note("load", { ok: false as const, error: "" }),
      llamaCppUnloadModel: note("unload", undefined),
    } as Partial<ShellBridge> as ShellBridge);
    // Forgets the engine found by an earlier test, or the install wouldn't be asked for again.
    patchLocalBrain({ engine: null });
    await answerWith("local", "mixtral:8x7b");
    await expect.poll(() => calls).toEqual(["install", "load"]);
    // While a chat is busy the unloading has to wait.
    chatStore.setBusy("chat");
    await answerWith("local", installed);
    // Leaves time for an unload that comes too early to show up in the list.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(calls).toEqual(["install", "load"]);
    chatStore.setBusy(null);
    await expect.poll(() => calls).toEqual(["install", "load", "unload"]);
  });

  it("lets go of a model that is deleted", async () => {
    world.ollama.installed.add("mixtral:8x7b");
    // The check runs at the moment of unloading: the model must still be on disk then, so memory
    // is freed before the file goes. A failed check rejects, which toHaveResolved below would
    // notice.
    const llamaCppUnloadModel = vi.fn(async () => expect([...world.ollama.installed]).toContain("mixtral:8x7b"));
    const shell: Partial<ShellBridge> = { llamaCppGetModelInMemory: async () => "mixtral:8x7b", llamaCppUnloadModel };
    setShellBridge(shell as ShellBridge);
    // Another model is in memory, so deleting this one must not unload anything.
    await deleteLocalModel(installed);
    expect(llamaCppUnloadModel).not.toHaveBeenCalled();
    await deleteLocalModel("mixtral:8x7b");
    expect(llamaCppUnloadModel).toHaveResolved();
    expect([...world.ollama.installed]).toEqual([]);
  });
});

it("deletes a model, and doesn't claim it where the server is gone", async () => {
  await deleteLocalModel(installed);
  expect(lastToast()).toBe(`🗑️ Removed "${installed}" from SSD.`);
  expect(localBrain.getState().serverModels).toEqual([]);
  // The second model was never installed, so its absence from the list must not pass for a removal
  // once the server is gone.
  await world.close();
  await deleteLocalModel("qwen3-vl:2b");
  expect(lastToast()).toBe('⚠️ Could not remove "qwen3-vl:2b". Ensure Ollama is running.');
});
