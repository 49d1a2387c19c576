/*
 * Loads the local neural voice and renders sentences with it, in the host if there is one and
 * otherwise in a worker of this window. `kokoroState` on the engine tells whether the voice can be
 * used; loading moves it from "idle" through "loading" to "ready" or "error". Callers start or
 * await a load first, then ask for audio. The closure keeps what all methods share: the load under
 * way, the last failure, the last use and the number of unfinished renderings.
 */
import { pause } from "#common/pause.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellConnection } from "#platform/shell/shell-bridge.ts";
import type { SynthesisMethods, VoiceEngine } from "../engine/engine-context.ts";
import { findRenderingHost, hasLocalVoice, isHostAway, renderInHost } from "./kokoro-in-host.ts";
import { kokoroInPage } from "./kokoro-in-page.ts";

/** After a failure each sentence would wait for the next one. */
const retryMs = 60_000;
/** The host's process may have ended by then, and loads for seconds. */
const coldMs = 14 * 60_000;

/** The host renders for all windows; where there is none, a worker of this window does. */
export function createKokoroSynthesis(engine: VoiceEngine): SynthesisMethods {
  const page = kokoroInPage({
    onProgress: (percent) => engine.emitStatus({ kokoroProgress: percent, statusMessage: `Loading Cool-CPU Neural Voice (${percent}%)...` }),
    onEnded: () => engine.emitStatus({ kokoroState: "idle", kokoroProgress: 0 }),
  });
  let loading: Promise<void> | null = null;
  // Minus infinity means no failure to wait out, as the time since then exceeds any `retryMs`.
  let failedAt = -Infinity;
  let isWatchingHost = false;
  let waitingCount = 0;
  let usedAt = 0;

  return {
    initKokoroWorker(isOwnersWish) {
      if (isOwnersWish) failedAt = -Infinity;
      // Ready, but last used 15 minutes ago, is cold: 900,000 ms is more than 840,000.
      const isCold = engine.kokoroState === "ready" && Date.now() - usedAt > coldMs;
      if (isCold && !isHostAway()) {
        // Set before the preload answers, so that further calls don't each ask for another.
        usedAt = Date.now();
        findRenderingHost()?.kokoroNativePreload().catch(() => {});
      }
      void load();
    },

    async waitForKokoroReady(longestMs) {
      const tooLong = pause(longestMs);
      // Running out of time doesn't cancel the load, which goes on and may serve a later sentence.
      if (engine.kokoroState !== "ready") await Promise.race([load(), tooLong]);
      return engine.kokoroState === "ready";
    },

    async generateKokoroWavInWorker(text, voice, speed, isWhisper = false, emotion = "flirty_pro", priority = "high") {
      const request = { text, voice, speed, isWhisper, emotion, priority };
      const host = findRenderingHost();
      waitingCount++;
      usedAt = Date.now();
      try {
        // The await matters: without it, `finally` would lower the count while the rendering still
        // runs, and a stop would find nothing to forget.
        return await (host ? renderInHost(host, request) : page.render(request));
      } finally {
        waitingCount--;
      }
    },

    forgetWaitingRenderings() {
      if (waitingCount === 0) return;
      const host = findRenderingHost();
      if (!host) page.forgetWaiting();
      else if (!isHostAway()) host.kokoroNativeForgetQueue().catch(() => {});
    },
  };

  /** Finishes when the voice is ready, or can't be. */
  function load(): Promise<void> {
    if (typeof window === "undefined" || engine.kokoroState === "ready" || isHostAway()) return Promise.resolve();
    // Comes before the attempt, so that a model installed later is noticed even if this attempt
    // ends for want of one.
    watchHost();
    // Callers during a load share its promise; clearing it afterwards lets a later call try again.
    return (loading ??= tryToLoad().finally(() => (loading = null)));
  }

  async function tryToLoad(): Promise<void> {
    const profile = engine.hardwareProfile.checked ? engine.hardwareProfile : await engine.assessHardwareCapability();
    // Returns without touching the state, so who waits is told that the voice isn't ready. After a
    // failure, a call 59 seconds later ends here and one at 60 seconds tries again.
    if (!profile.canRunLocalNeural || Date.now() - failedAt < retryMs) return;
    const host = findRenderingHost();
    try {
      // Nobody downloads a hundred megabytes unasked. Until the owner does, the system's voice speaks.
      if (!(host ? await hasLocalVoice(host) : profile.mobileQ4Installed)) return;
      engine.emitStatus({ kokoroState: "loading", kokoroProgress: host ? 20 : 5, statusMessage: "Warming up the local voice (Kokoro-82M • 0% GPU)..." });
      const name = host ? await preloadInHost(host) : await page.load();
      usedAt = Date.now();
      engine.emitStatus({ kokoroState: "ready", kokoroProgress: 100, statusMessage: `Local Studio Voice Ready (${name} • $0.00)` });
    } catch (error) {
      failedAt = Date.now();
      engine.emitStatus({ kokoroState: "error", kokoroProgress: 0, statusMessage: `Kokoro load error: ${reasonOf(error)}` });
    }
  }

  async function preloadInHost(host: NonNullable<ReturnType<typeof findRenderingHost>>): Promise<string> {
    const answer = await host.kokoroNativePreload();
    if (!answer.ok) throw new Error(answer.error);
    return answer.engine;
  }

  /** A new host has nothing loaded, and the owner may bring another model or take this one away. */
  function watchHost(): void {
    const host = findRenderingHost();
    // Subscribes once, as nothing here unsubscribes. Where no host is found yet, a later load
    // looks again.
    if (isWatchingHost || !host) return;
    isWatchingHost = true;
    const loadAnew = () => {
      failedAt = -Infinity;
      // "ready" has to go first, or `load` would return at once. During a load the state stays,
      // and `load` hands back the attempt under way.
      if (engine.kokoroState !== "loading") engine.emitStatus({ kokoroState: "idle", kokoroProgress: 0 });
      void load();
    };
    getShellConnection()?.status.subscribe(loadAnew);
    host.onSpeechModelProgress?.(({ id, isDownloading }) => {
      // Reacts when a download is no longer running, not to each step of its progress.
      if (id.startsWith("kokoro") && !isDownloading) loadAnew();
    });
  }
}
