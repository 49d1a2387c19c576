// Not built yet.
import type { DeliveryModeMethods, VoiceEngine } from "./engine-context.ts";

export function createDeliveryModes(engine: VoiceEngine): DeliveryModeMethods {
  return {
    getActiveVoiceMode: () => engine.activeVoiceMode,
    setVoiceDeliveryMode: () => {},
    revertToDefaultVoiceMode: () => {},
    triggerEmotionAndTextGesture: () => {},
    detectGestureFromText: () => "none",
    getDynamicVoiceModePromptInjection: () => "",
  };
}
