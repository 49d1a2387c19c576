import { useEffect } from "react";
import { sayWhatWaits } from "#bots/voices/say-what-waits.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";

const waitAfterSpeakerMs = 220;

/** The bot says what it has kept for the owner as soon as he is back in its window and nobody else speaks. */
export function useWaitingSpeech(botId: string): void {
  useEffect(() => {
    let start: ReturnType<typeof setTimeout> | undefined;
    const speak = () => {
      if (document.hasFocus() && !botVoiceEngine.isAnotherBotSpeaking(botId)) sayWhatWaits(botId);
    };
    const stopListening = onBroadcast("vyra_swarm_bus", (signal) => {
      if (signal.type !== "swarm:voice-speaking-end" || signal.isStopped) return;
      clearTimeout(start);
      start = setTimeout(speak, waitAfterSpeakerMs);
    });
    addEventListener("focus", speak);
    return () => {
      clearTimeout(start);
      stopListening();
      removeEventListener("focus", speak);
    };
  }, [botId]);
}
