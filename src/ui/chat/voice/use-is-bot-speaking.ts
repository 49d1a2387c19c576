import { botVoiceEngine } from "#voice/voice-engine.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** Whether a bot speaks in this window, or is about to: there is something to silence. */
export function useIsBotSpeaking(): boolean {
  return useServiceState(botVoiceEngine.status, ({ isSpeaking, isSpeechUnderWay }) => isSpeaking || isSpeechUnderWay);
}
