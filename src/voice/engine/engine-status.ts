// Not built yet.
import { observable } from "#platform/state/observable.ts";
import type { VoiceStatus } from "../voice-types.ts";
import type { StatusMethods, VoiceEngine } from "./engine-context.ts";

export function createEngineStatus(engine: VoiceEngine): StatusMethods {
  const status = observable<VoiceStatus>({
    isLiveSession: false,
    isMicMuted: false,
    isListening: false,
    isTranscribing: false,
    isSpeaking: false,
    audioLevel: 0,
    liveInterimText: "",
    kokoroState: "idle",
    kokoroProgress: 0,
    statusMessage: "",
    activeEmotion: "flirty_pro",
    userFrustrated: false,
    currentSpokenSentence: "",
    activeGesture: "none",
    lastInteractionAt: 0,
    hardwareProfile: engine.hardwareProfile,
    humanExpressionsEnabled: true,
    activeVoiceMode: "concise",
    isVoiceModeEphemeral: false,
    hasBookmarkedSpeech: false,
  });
  return {
    status,
    getStatus: status.getState,
    subscribe: status.subscribe,
    emitStatus: () => {},
    assessHardwareCapability: async () => engine.hardwareProfile,
    getHardwareProfile: () => engine.hardwareProfile,
    installMobileQ4VoicePack: () => {},
    setActiveBotVoiceProfile: () => {},
  };
}
