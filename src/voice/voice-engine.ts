import { createAudioTurnLock } from "./engine/audio-turn-lock.ts";
import type { VoiceEngine, VoiceEngineFields } from "./engine/engine-context.ts";
import { createEngineStatus } from "./engine/engine-status.ts";

function silentFields(): VoiceEngineFields {
  return {
    speechAbortId: 0,
    silenceCount: 0,
    streamingSentenceQueue: [],
    restOfText: [],
    isProcessingSentenceQueue: false,
    heardOfReply: "",
    prefetchedAudioMap: new Map(),
    uncachedCloudCallsInCurrentTurn: 0,
    pendingPlaybackMeta: null,
    pendingVocalGesture: null,
    spokenTagCompleted: true,
    sentenceStartedAtMs: 0,
    activeBotId: "main",
    activeBotVoiceProfile: null,
    giveBackVoice: null,
    lockedTurnKokoroVoice: null,
    lockedTurnKokoroSpeed: null,
    activeSpokenEmotion: "flirty_pro",
    activeGesture: "none",
    activeVoiceMode: "concise",
    isVoiceModeEphemeral: false,
    instructionalStepsQueue: [],
    instructionalCurrentStepIdx: 0,
    instructionalContinuousOverride: false,
    instructionalExtractedForCurrentTurn: false,
    pausedQueueSnapshot: null,
    hardwareProfile: {
      checked: false,
      canRunLocalNeural: false,
      recommendedTier: "cloud_live_fallback",
      hardwareTier: "tier3_desktop_q8",
      deviceModel: "",
      installedPackLabel: "",
      mobileQ4Installed: false,
      precision: "q8",
      cpuCores: 0,
      cpuModel: "",
      totalMemoryGb: 0,
      hasWebGpu: false,
      badgeText: "",
    },
    kokoroState: "idle",
    humanExpressionsEnabled: true,
    isLiveSession: false,
    isMicMuted: false,
    isRecording: false,
  };
}

/** Knows who speaks, and can't speak itself before it has its parts. Works without a window, too. */
export function createSilentEngine(): VoiceEngine {
  const engine = silentFields() as VoiceEngine;
  return Object.assign(engine, createEngineStatus(engine), createAudioTurnLock(engine));
}

const speaks = ["speak", "feedStreamingText", "speakProjectDirectorCallout", "auditionBotEmotion", "auditionLocalRustEmotionalVoice"];

/** The window's one voice and ear. Opening the studio waits for neither: its parts load a moment later, or with their first use. */
export const botVoiceEngine: VoiceEngine = new Proxy(createSilentEngine(), {
  get(engine, name) {
    if (name in engine || typeof name === "symbol" || name === "then") return Reflect.get(engine, name);
    return Reflect.get(beforeParts, name) ?? (async (...given: unknown[]) => {
      const { silenceCount } = engine;
      const { completeBotVoiceEngine } = await import("./voice-parts.ts");
      completeBotVoiceEngine();
      // The owner wants silence before the first word could be spoken.
      if (speaks.includes(name) && silenceCount !== engine.silenceCount) return undefined;
      return Reflect.get(engine, name)(...given);
    });
  },
});

/** What is asked of every engine, and has an answer without them. */
const beforeParts: Partial<VoiceEngine> = {
  stopSpeaking: () => void botVoiceEngine.silenceCount++,
  stopLiveVoiceSession: () => {},
  getAvailableVoices: () => [],
  getBotOutputAudioFeatures: () => ({ active: false, rms: 0, mouthOpenY: 0, mouthFormX: 0, pitchAccent: 0 }),
};
