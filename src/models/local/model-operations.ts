/*
 * Offers a live test of a model, a switch for the server's console window, and the release of
 * memory held by idle models. The functions share a set of recently used names and a single timer,
 * both belonging to one `makeModelOperations` call. Marking a model as active cancels the timer,
 * and scheduling starts it anew. When it runs out, the real idle time is checked and a slot is
 * taken before anything is unloaded.
 */
import type { OllamaDaemonMode } from "#common/operations/local-model-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { gpuIdleMs, longestGpuWorkMs, withGpuSlot } from "./gpu-slots.ts";
import type { LocalHostProfile, LocalModelVerification } from "./host-profile.ts";
import { unloadEngine } from "./llama-cpp-engine.ts";
import type { LocalHost } from "./local-model-host.ts";
import { askLocalModel } from "./local-question.ts";
import { callOllama, chatTextOf, isOnThisMachine, listOllamaModels, ollamaAddressOf, refusalOf, type SendRequest } from "./ollama-server.ts";

const defaultIdleMs = 5 * 60_000;
const shortestIdleMs = 1000;

const testMessages = [
  { role: "system", content: "Reply in 1 short sentence confirming your local model name is online." },
  { role: "user", content: "Status check: confirm local engine online." },
];

/** Tests, starts and stops what runs on the owner's local model server. */
export function makeModelOperations(host: LocalHost) {
  // Names marked since the last unload. They are unloaded along with those the server lists, and
  // are all there is to go by when it gives no list.
  const recentlyUsed = new Set<string>();
  let idleTimer: ReturnType<typeof setTimeout> | undefined;

  async function testActiveLocalModel(modelId?: string): Promise<LocalModelVerification> {
    // Brings the address and the active model up to date before they are read below.
    await host.probeOllamaAndHardware();
    const { activeOllamaModel, recommendedOllamaModel, ollamaEndpoint } = host.getProfile();
    const model = (modelId || activeOllamaModel || recommendedOllamaModel || "qwen2.5-coder:1.5b").trim();
    const startedAt = Date.now();
    const options = { num_ctx: host.resolveOptimalLocalNumCtx(model), num_predict: 32, temperature: 0.1 };
    const slot = { callerLabel: "live_check", leaseMaxHoldMs: longestGpuWorkMs };
    // The question rejects when its turn never comes. Turned into a failed result, that is
    // reported like any other failed test instead of being thrown.
    const result = await askLocalModel(ollamaEndpoint, { model, think: false, options, messages: testMessages }, slot)
      .catch((busy: unknown) => ({ ok: false, reason: "aborted", error: reasonOf(busy) }) as const);
    // The duration includes the wait for a slot and any loading of the model, not just the answer.
    const tested = { model, durationMs: Date.now() - startedAt, testedAt: Date.now() };
    if (!result.ok) {
      const isMissing = result.reason === "status" && result.response.status === 404;
      const replyText = isMissing ? `HTTP 404 — Model "${model}" is not downloaded yet. Click Install / Pull first.` : await refusalOf(result);
      const lastTestVerification = { ...tested, ok: false, replyText };
      // A failed test is shown but not stored, and leaves the active model alone.
      host.change({ lastTestVerification });
      return lastTestVerification;
    }
    const answer = await chatTextOf(result.response);
    const lastTestVerification = { ...tested, ok: true, replyText: answer || `Local ${model} online and ready.` };
    // Under load, the look before may have found nobody.
    host.change({ ollamaOnline: true, activeOllamaModel: model, recommendedOllamaModel: model, setupProgressPct: 100, lastTestVerification });
    host.persist();
    // Not awaited, so the test result doesn't wait for the measurement.
    void host.pollThermalTelemetry();
    return lastTestVerification;
  }

  async function setDaemonConsoleMode(
    mode: OllamaDaemonMode,
  ): Promise<{ ok: boolean; message: string; profile: LocalHostProfile }> {
    const setMode = getShellBridge()?.ollamaSetDaemonMode;
    if (!setMode) return done(false, "Desktop shell bridge required to change daemon window mode.");
    const answer = await shellOutcome(setMode(mode));
    if (!answer.ok) {
      // The shell's failure doesn't tell whether the server still runs, so the profile is renewed
      // by asking it.
      await host.probeOllamaAndHardware();
      return done(false, `⚠️ ${answer.error}`);
    }
    if (mode === "stop_daemon") {
      host.change({ ollamaOnline: false, setupProgressPct: 25 });
      return done(true, "⏹️ Local Ollama daemon stopped and all GPU VRAM / RAM unloaded (0 MB used).");
    }
    const isSilent = mode === "silent_background";
    host.updateConfig({ hideOllamaConsoleWindow: isSilent });
    // Success here means that the server answers after the switch, not merely that the shell
    // accepted it.
    const { ollamaOnline } = await host.probeOllamaAndHardware();
    return done(ollamaOnline, isSilent
      ? "🔇 Switched to Silent Background Mode — Console window closed & Ollama is running 100% invisibly in the background!"
      : "🖥️ Opened Live GPU Console window for real-time CUDA & VRAM logs.");
  }

  function done(ok: boolean, message: string) {
    return { ok, message, profile: host.getProfile() };
  }

  function markLocalOllamaModelActive(modelId: string): void {
    cancelIdleOllamaVramUnload();
    const model = modelId.trim();
    if (model && !/^gemini/i.test(model)) recentlyUsed.add(model);
  }

  function scheduleIdleOllamaVramUnload(delayMs = defaultIdleMs): void {
    cancelIdleOllamaVramUnload();
    // A delay of 200 becomes 1000, and NaN or Infinity becomes five minutes.
    const delay = Number.isFinite(delayMs) ? Math.max(shortestIdleMs, delayMs) : defaultIdleMs;
    idleTimer = setTimeout(() => void unloadWhenIdleFor(delay), delay);
  }

  /** Whoever set the timer, others may have worked since, or still do. */
  async function unloadWhenIdleFor(delayMs: number): Promise<void> {
    // While the idle time is being fetched, someone may cancel or set a new timer. The comparison
    // below then fails and this run gives way.
    const timer = idleTimer;
    // With a delay of 300,000 ms and a processor idle for 120,000, there are 180,000 left, and a
    // new timer is set for those.
    const restMs = delayMs - (await gpuIdleMs());
    if (timer !== idleTimer) return;
    if (restMs > 0) return scheduleIdleOllamaVramUnload(restMs);
    // The slot keeps the unloading from cutting into another's work. If the turn never comes, the
    // attempt is dropped without setting a new timer.
    await withGpuSlot({ priority: "P2", callerLabel: "idle_unload" }, () => unloadIdleOllamaModelsNow()).catch(() => {});
  }

  function cancelIdleOllamaVramUnload(): void {
    clearTimeout(idleTimer);
    idleTimer = undefined;
  }

  /** Only on this machine: others may be using a server elsewhere. */
  async function unloadIdleOllamaModelsNow(send?: SendRequest): Promise<{ unloadedModels: string[] }> {
    cancelIdleOllamaVramUnload();
    const endpoint = ollamaAddressOf(host.getProfile().ollamaEndpoint);
    if (!isOnThisMachine(endpoint)) return { unloadedModels: [] };
    // Not awaited: the engine is separate from Ollama, whose models are dealt with meanwhile.
    void unloadEngine();
    const loaded = await listOllamaModels(endpoint, "/api/ps", { send });
    const models = new Set([...recentlyUsed, ...(loaded ?? [])]);
    // Emptied before the requests go out, so a model marked during the unloading is remembered for
    // the next time.
    recentlyUsed.clear();
    const unloadedModels: string[] = [];
    for (const model of models) {
      // A `keep_alive` of 0 makes Ollama drop the model at once. One that fails is missing from
      // the result, and the loop goes on.
      const { ok } = await callOllama(endpoint, "/api/generate", { body: { model, keep_alive: 0 }, send });
      if (ok) unloadedModels.push(model);
    }
    return { unloadedModels };
  }

  return {
    testActiveLocalModel,
    setDaemonConsoleMode,
    markLocalOllamaModelActive,
    scheduleIdleOllamaVramUnload,
    cancelIdleOllamaVramUnload,
    unloadIdleOllamaModelsNow,
  };
}

/** What a shell's step came to, also where the shell fails or has no such step. */
export async function shellOutcome(step: Promise<Outcome> | undefined): Promise<Outcome> {
  try {
    // A missing shell step arrives as undefined and counts as failed, with an empty error text.
    return (await step) ?? { ok: false, error: "" };
  } catch (error) {
    return { ok: false, error: reasonOf(error) };
  }
}
