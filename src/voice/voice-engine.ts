import { createAudioTurnLock } from "./engine/audio-turn-lock.ts";
import { createDeliveryModes } from "./engine/delivery-modes.ts";
import type { VoiceEngine, VoiceEngineFields } from "./engine/engine-context.ts";
import { createEngineStatus } from "./engine/engine-status.ts";
import { createSpeakingPipeline } from "./engine/speaking-pipeline.ts";
import { createStepAndBookmarkSpeech } from "./engine/step-and-bookmark-speech.ts";
import { createStreamReader } from "./engine/stream-reader.ts";
import { createTurnVoice } from "./engine/turn-voice.ts";
import { createListening } from "./listening/live-session.ts";
import { createPlayback } from "./playback/studio-audio.ts";
import { createCloudVoices } from "./synthesis/cloud-voices.ts";
import { createLocalNeuralVoice } from "./synthesis/local-neural-voice.ts";
import { createSystemVoice } from "./synthesis/system-voice.ts";
import { createSpeechWorkers } from "./worker/speech-workers.ts";

function silentEngine(): VoiceEngineFields {
  return {
    speechAbortId: 0,
    streamingSentenceQueue: [],
    isProcessingSentenceQueue: false,
    prefetchedAudioMap: new Map(),
    uncachedCloudCallsInCurrentTurn: 0,
    pendingPlaybackMeta: null,
    pendingVocalGesture: null,
    spokenTagCompleted: false,
    spokenCharOffset: 0,
    isWebAudioPlaying: false,
    isOsSpeechSynthesisPlaying: false,
    currentAudio: null,
    sentenceStartedAtMs: 0,
    activeBotId: "main",
    activeBotVoiceProfile: null,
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
    lastActiveSettings: null,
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
  };
}

/** Works without a window, too: it is then silent. */
export function createVoiceEngine(): VoiceEngine {
  const engine = silentEngine() as VoiceEngine;
  const parts = [
    createEngineStatus, createAudioTurnLock, createTurnVoice, createDeliveryModes, createStepAndBookmarkSpeech, createStreamReader, createSpeakingPipeline,
    createPlayback, createSystemVoice, createLocalNeuralVoice, createCloudVoices, createSpeechWorkers, createListening,
  ];
  for (const create of parts) Object.assign(engine, create(engine));
  return engine;
}

/** The window's one voice and ear. */
export const botVoiceEngine: VoiceEngine = createVoiceEngine();
