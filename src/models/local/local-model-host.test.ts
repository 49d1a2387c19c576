// @vitest-environment happy-dom
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { ModelSetupProgress } from "#common/operations/local-model-operations.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { startModelServers, type ModelServers } from "../../../tests/world/models/model-servers.ts";
import { withGpuSlot } from "./gpu-slots.ts";
import { makeLocalModelHost, type LocalModelHost } from "./local-model-host.ts";

let world: ModelServers;
let host: LocalModelHost;

// The host keeps part of its profile in storage, so that is emptied before a host is made;
// otherwise one test's choice of model would reach the next.
beforeEach(async () => {
  localStorage.clear();
  world = await startModelServers();
  host = makeLocalModelHost();
  // The address is given with a "/v1/" ending on purpose: the probe below must report the plain
  // server address.
  host.updateConfig({ ollamaEndpoint: `${world.addresses.ollama}/v1/` });
});
// Timers, spies and the shell are global to the file, so each is put back even when a test fails
// halfway.
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  setShellBridge(null);
  await world.close();
});

/**
 * The cast hides that methods are missing. A test gives just those it needs, and the rest are
 * undefined, as in a shell that lacks them.
 */
function useShell(shell: Partial<ShellBridge>): void {
  setShellBridge(shell as ShellBridge);
}

/**
 * Nothing is expected to listen on this port, so a connection is refused at once instead of
 * running into a timeout.
 */
const unreachable = "http://127.0.0.1:1";

describe("the probe", () => {
  // 31.8 GB must come out as 32, which with 16 threads means tier 4 and an estimate of 12 GB of
  // graphics memory.
  it("takes the machine's true size and the server's models, and keeps them for the next start", async () => {
    useShell({ getVoiceHardwareProfile: async () => ({ totalMemoryGb: 31.8, freeMemoryGb: 20, cpuCores: 16, cpuModel: "" }) });
    // The second only measures texts, for the searches of another program.
    for (const model of ["qwen3-vl:2b", "nomic-embed-text:latest"]) world.ollama.installed.add(model);
    // The recommended model isn't installed, so an installed one becomes active. The list has to
    // match in full, which proves that the embedding model was left out.
    expect(await host.probeOllamaAndHardware()).toMatchObject({
      tierNumber: 4, ramGb: 32, estimatedVramGb: 12, recommendedOllamaModel: "gemma4:e4b-it-qat",
      ollamaOnline: true, ollamaEndpoint: world.addresses.ollama, setupProgressPct: 75,
      installedOllamaModels: ["qwen2.5-coder:7b", "qwen3-vl:2b"], activeOllamaModel: "qwen3-vl:2b",
    });
    // A second host reads the same storage. The model survives, but being online doesn't: that is
    // only known after a probe.
    expect(makeLocalModelHost().getProfile()).toMatchObject({ activeOllamaModel: "qwen3-vl:2b", ollamaOnline: false });
  });

  it("tells that nobody answers, and keeps the last list", async () => {
    await host.probeOllamaAndHardware();
    expect(await host.probeOllamaAndHardware(unreachable)).toMatchObject({
      ollamaOnline: false, setupProgressPct: 25, installedOllamaModels: ["qwen2.5-coder:7b"],
    });
  });

  // Two probes overlap, and the older one ends last. Its failure must not overwrite what the newer
  // one found.
  it("doesn't lead back to an address that was left while it waited there", async () => {
    let refuse = () => {};
    // The server holds its answer back: each request only stores a function that will refuse it
    // later.
    const slow = createServer((_, response) => (refuse = () => response.writeHead(404).end()));
    await new Promise<void>((resolve) => slow.listen(0, "127.0.0.1", resolve));
    host.updateConfig({ ollamaEndpoint: `http://127.0.0.1:${(slow.address() as AddressInfo).port}` });
    const first = host.probeOllamaAndHardware();
    // Without this wait the second probe might start before the first has reached the slow server,
    // and nothing would overlap.
    await once(slow, "request");
    await host.probeOllamaAndHardware(world.addresses.ollama);
    refuse();
    // Even the first call resolves with the newer state, not with the failure it met itself.
    expect(await first).toMatchObject({ ollamaOnline: true, ollamaEndpoint: world.addresses.ollama });
    slow.close();
  });
});

it("finds a server that starts after the studio, and what the owner has fetched in a terminal", async () => {
  host.updateConfig({ ollamaEndpoint: unreachable });
  // Only these are faked. The requests to the test server still take real time, which is why the
  // results are awaited with waitFor after the clock was moved.
  vi.useFakeTimers({ toFake: ["setTimeout", "setInterval", "Date"] });
  const end = host.start();
  // An offline host may still keep an old list, so that counts as empty here.
  const models = () => (host.getProfile().ollamaOnline ? host.getProfile().installedOllamaModels : []);
  await vi.advanceTimersByTimeAsync(2000);
  expect(models()).toEqual([]);
  host.updateConfig({ ollamaEndpoint: world.addresses.ollama });
  await vi.advanceTimersByTimeAsync(30_000);
  await vi.waitFor(() => expect(models()).toEqual(["qwen2.5-coder:7b"]));
  world.ollama.installed.add("qwen3-vl:2b");
  // Moves the clock on before the window gets the focus, so that the host has reason to look again
  // and find the second model.
  await vi.advanceTimersByTimeAsync(31_000);
  dispatchEvent(new Event("focus"));
  await vi.waitFor(() => expect(models()).toHaveLength(2));
  end();
});

it("asks for the GPU's figures through the shell, and not again where there is none", async () => {
  const stdout = "62, 35, 4100, 16384, [N/A], NVIDIA RTX A4000\n";
  const coderRunScript = vi.fn(async () => ({ ok: true, stdout, stderr: "", exitCode: 0, durationMs: 1 }));
  useShell({ coderRunScript });
  expect(await host.pollThermalTelemetry()).toMatchObject({ gpuTempC: 62, vramTotalMb: 16_384, gpuName: "NVIDIA RTX A4000" });
  // 16384 MB are 16 GB, so the measured size replaces the estimate.
  expect(host.getProfile().estimatedVramGb).toBe(16);
  coderRunScript.mockRejectedValue(new Error("not found"));
  await host.pollThermalTelemetry();
  await host.pollThermalTelemetry();
  // One call that succeeded and one that failed. The third poll must not have asked again.
  expect(coderRunScript).toHaveBeenCalledTimes(2);
});

it("tests a model live once no other is at work, and uses only one that answers", async () => {
  world.script.fail(404, "model 'qwen3.5:4b' not found");
  // Holds the only slot of the page, so the model test started inside has to wait in the queue.
  const test = withGpuSlot({}, async () => {
    const waiting = host.testActiveLocalModel("qwen3.5:4b");
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(world.script.requests).toEqual([]);
    // The promise is wrapped in an object because an async function waits for a bare promise that
    // it returns. The slot would then stay held until the test ended, while the test waits for the
    // slot.
    return { waiting };
  });
  expect(await (await test).waiting).toMatchObject({
    ok: false, replyText: 'HTTP 404 — Model "qwen3.5:4b" is not downloaded yet. Click Install / Pull first.',
  });
  expect(host.getProfile().activeOllamaModel).toBe("qwen2.5-coder:7b");
  const tooLarge = "model requires more system memory (9.1 GiB) than is available (6.4 GiB)";
  // Three answers in a queue. The first test uses up the 500. The second meets the 400 about
  // thinking, asks again and gets "Online.", so one call takes two answers.
  world.script.fail(500, tooLarge).fail(400, "thinking can't be turned off").say("Online.");
  expect(await host.testActiveLocalModel()).toMatchObject({ ok: false, replyText: tooLarge });
  expect(await host.testActiveLocalModel()).toMatchObject({ ok: true, model: "qwen2.5-coder:7b", replyText: "Online." });
  expect(host.getProfile()).toMatchObject({ setupProgressPct: 100, recommendedOllamaModel: "qwen2.5-coder:7b" });
});

describe("setting up a model", () => {
  it("pulls it with progress and makes it the one in use", async () => {
    const progress: ModelSetupProgress[] = [];
    const result = await host.autoSetupAndPullModel("gemma4:e2b", (step) => progress.push(step));
    expect(result).toMatchObject({ ok: true, profile: { activeOllamaModel: "gemma4:e2b", userOverrideModel: "gemma4:e2b" } });
    // The percentage isn't bound to rise: after 99 it falls back to 20 before the end.
    expect(progress.map(({ step, percent }) => `${step} ${percent}`)).toEqual([
      "checking 8", "pulling_model 15", "pulling_model 20", "pulling_model 20", "pulling_model 57", "pulling_model 99",
      "pulling_model 20", "pulling_model 20", "completed 100",
    ]);
  });

  it.each([
    ["missing:1b", "file does not exist"],
    ["broken:1b", "broke off"],
    // Another size of it is installed.
    ["missing", "file does not exist"],
  ])("doesn't use %s, which never came", async (model, reason) => {
    // A name without a tag must not be taken for installed because the same name exists with
    // another tag.
    world.ollama.installed.add("missing:7b");
    const { ok, message, profile } = await host.autoSetupAndPullModel(model);
    expect({ ok, message }).toEqual({ ok: false, message: expect.stringContaining(reason) });
    expect(profile.activeOllamaModel).not.toBe(model);
  });

  it("has the shell start Ollama when none answers, and passes on what the owner must do", async () => {
    host.updateConfig({ ollamaEndpoint: unreachable });
    const error = "Ollama isn't installed on this computer.";
    // One mock serves both shell methods, so its list of calls also shows their order: the setup
    // with the model first, then the start in the background.
    const refuse = vi.fn(async () => ({ ok: false as const, error }));
    useShell({ ollamaAutoSetup: refuse, ollamaSetDaemonMode: refuse });
    expect(await host.autoSetupAndPullModel("gemma4:e2b")).toMatchObject({
      ok: false, message: `⚠️ Could not reach local Ollama daemon on ${new URL(unreachable).host}. Click Rescan Hardware or Retry. ${error}`,
    });
    expect(refuse.mock.calls).toEqual([[{ modelId: "gemma4:e2b" }], ["silent_background"]]);
  });
});

// The shell's setup settles only once the host calls ollamaCancelSetup. If the owner's stop
// weren't passed on, the test would hang until its time limit.
it("stops a download that the shell makes, and keeps an installed model that can't be updated", async () => {
  const { signal, stop } = stoppable();
  host.updateConfig({ ollamaEndpoint: unreachable });
  useShell({
    ollamaAutoSetup: () => new Promise((answer) => signal.addEventListener("abort", () => answer({ ok: false, error: "aborted" }))),
    ollamaCancelSetup: async () => stop(),
  });
  const owner = stoppable();
  const setup = host.autoSetupAndPullModel("gemma4:e2b", undefined, owner.signal);
  // The delay lets the setup get under way, so that a running download is stopped and not one that
  // never began.
  setTimeout(owner.stop, 50);
  expect(await setup).toMatchObject({ ok: false, message: expect.stringContaining("Stopped the download of gemma4:e2b") });

  host.updateConfig({ ollamaEndpoint: world.addresses.ollama });
  // The pull of this model breaks off, as above, but here a usable copy is already installed. The
  // result is therefore ok, with a message that the update failed.
  world.ollama.installed.add("broken:1b");
  expect(await host.autoSetupAndPullModel("broken:1b")).toMatchObject({
    ok: true, message: expect.stringContaining("could not be updated"), profile: { activeOllamaModel: "broken:1b" },
  });
});

/**
 * The stop function is a closure, so it can be handed to setTimeout without losing its controller.
 */
function stoppable() {
  const controller = new AbortController();
  return { signal: controller.signal, stop: () => controller.abort() };
}

it("switches to an installed model and removes the old one when asked, else pulls the new one", async () => {
  const old = "qwen2.5-coder:7b";
  world.ollama.installed.add("qwen3-vl:2b");
  const swap = await host.migrateToModel({ targetModelId: "qwen3-vl:2b", previousModelId: old, previousAction: "delete_from_disk" });
  expect(swap).toMatchObject({ ok: true, message: `✅ Switched active Local Brain to qwen3-vl:2b! (Freed disk space from ${old})` });
  // Asks the server itself, since the message alone wouldn't prove that the old model was deleted.
  expect([...world.ollama.installed]).toEqual(["qwen3-vl:2b"]);

  // Both names mean the same model and differ only in case. Deleting the "previous" one would
  // remove the model just chosen, so it is kept although deletion was asked for.
  const same = await host.migrateToModel({ targetModelId: "qwen3-vl:2b", previousModelId: "QWEN3-VL:2b", previousAction: "delete_from_disk" });
  expect(same.message).toContain("Kept QWEN3-VL:2b saved on SSD");
  const pulled = await host.migrateToModel({ targetModelId: "mistral", previousModelId: "", previousAction: "keep_on_disk" });
  expect(pulled).toMatchObject({ ok: true, modelId: "mistral" });
  // The pull was asked for without a tag; the next probe takes over the full name under which the
  // server lists it.
  expect((await host.probeOllamaAndHardware()).activeOllamaModel).toBe("mistral:latest");
});

it("changes how Ollama runs only as far as the shell does", async () => {
  expect(await host.setDaemonConsoleMode("stop_daemon")).toMatchObject({
    ok: false, message: "Desktop shell bridge required to change daemon window mode.",
  });
  // The explicit type lets the mock answer with an error further down, which a type inferred from
  // the first answer wouldn't allow.
  const ollamaSetDaemonMode = vi.fn<NonNullable<ShellBridge["ollamaSetDaemonMode"]>>(async () => ({ ok: true }));
  useShell({ ollamaSetDaemonMode });
  expect(await host.setDaemonConsoleMode("silent_background")).toMatchObject({ ok: true, profile: { ollamaOnline: true } });
  expect(await host.setDaemonConsoleMode("stop_daemon")).toMatchObject({ ok: true, profile: { ollamaOnline: false } });
  // When the shell refuses, the setting for the console window has to stay as it was.
  ollamaSetDaemonMode.mockResolvedValue({ ok: false, error: "It runs on." });
  expect(await host.setDaemonConsoleMode("visible_console")).toMatchObject({
    ok: false, message: "⚠️ It runs on.", profile: { hideOllamaConsoleWindow: true },
  });
});

it("frees the memory of idle models, on this machine only", async () => {
  world.ollama.installed.add("qwen3-vl:2b");
  world.ollama.loaded.add("qwen3-vl:2b");
  host.markLocalOllamaModelActive("qwen2.5-coder:7b");
  // The name of a cloud model, marked like a local one. It must not turn up among the unloaded
  // models.
  host.markLocalOllamaModelActive("Gemini-3-flash");
  // The marked models are not unloaded while the address points to another computer, whose memory
  // others may be using.
  host.updateConfig({ ollamaEndpoint: "http://studio-pc:11434" });
  expect(await host.unloadIdleOllamaModelsNow()).toEqual({ unloadedModels: [] });
  host.updateConfig({ ollamaEndpoint: world.addresses.ollama });
  // One model was marked by the host, the other was merely loaded on the server; both are freed.
  expect(await host.unloadIdleOllamaModelsNow()).toEqual({ unloadedModels: ["qwen2.5-coder:7b", "qwen3-vl:2b"] });

  vi.useFakeTimers();
  const unload = vi.spyOn(globalThis, "fetch");
  let finish = () => {};
  const reply = withGpuSlot({}, () => new Promise<void>((resolve) => (finish = resolve)));
  // The 200 ms run out while the slot is still held. The unload then waits for a full second of
  // rest after the work: nothing at 999 ms, a request at 1000.
  host.scheduleIdleOllamaVramUnload(200);
  await vi.advanceTimersByTimeAsync(5000);
  finish();
  await reply;
  await vi.advanceTimersByTimeAsync(999);
  expect(unload).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(unload).toHaveBeenCalled();
});

describe("a local step", () => {
  const prompt = { systemPrompt: "Be short.", userPrompt: "Read this.", timeoutMs: 5000 };

  it("asks the model for the role, with pictures and as much context as fits", async () => {
    await host.probeOllamaAndHardware();
    world.script.say("A shop.");
    const images = ["data:image/png;base64,AAAA", "BBBB"];
    expect(await host.runLocalOllamaStep({ ...prompt, images, preferNoThink: true })).toEqual({
      ok: true, text: "A shop.", model: "qwen2.5-coder:7b",
    });
    // The server gets bare base64, so the start of the data URL is cut off, while an image without
    // one passes unchanged.
    expect(world.script.requests[0]?.body).toMatchObject({
      stream: false, think: false, options: { num_ctx: 8192 }, messages: [{ role: "system" }, { images: ["AAAA", "BBBB"] }],
    });
  });

  it("tells why it has no answer", async () => {
    // The second answer comes after 3 seconds, far beyond the 100 ms allowed below, so that step
    // ends with a timeout.
    world.script.fail(404, "not found").say("late", { pauseMs: 3000 });
    expect(await host.runLocalOllamaStep(prompt)).toMatchObject({ ok: false, reason: "http_404" });
    expect(await host.runLocalOllamaStep({ ...prompt, timeoutMs: 100 })).toMatchObject({ ok: false, reason: "timeout" });
    // This reason comes from the GPU slot, which rejects before it queues or runs anything.
    expect(await host.runLocalOllamaStep({ ...prompt, signal: AbortSignal.abort() })).toMatchObject({
      ok: false, reason: "signal_already_aborted",
    });
    // A sparse model with Ollama on this machine goes to the engine that the shell serves.
    useShell({ llamaCppServeModel: async () => ({ ok: true, address: world.addresses.openai, apiKey: "engine" }) });
    // The second answer is bait. If the host turned to Ollama after the engine's refusal, it would
    // get a reply to a prompt whose beginning may be cut off. It has to report the 400 instead.
    world.script.fail(400, "the request exceeds the available context size").say("Where does it begin?");
    expect(await host.runLocalOllamaStep({ ...prompt, modelOverride: "mixtral:8x7b" })).toMatchObject({ reason: "http_400" });
    host.updateConfig({ ollamaEndpoint: unreachable });
    expect(await host.runLocalOllamaStep(prompt)).toMatchObject({ ok: false, reason: "network" });
  });
});
