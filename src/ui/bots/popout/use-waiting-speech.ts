import { useEffect } from "react";
import { sayWhatWaits } from "#bots/voices/say-what-waits.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { botVoiceEngine } from "#voice/voice-engine.ts";

const waitAfterSpeakerMs = 220;
/** A window that crashes doesn't tell that it has ended. */
const missedEndMs = 2_000;

/** The bot says what it has kept for the owner as soon as he is back in its window and nobody else speaks. */
export function useWaitingSpeech(botId: string): void {
  useEffect(() => {
    let start: ReturnType<typeof setTimeout> | undefined;
    const speak = () => {
      if (document.hasFocus() && !botVoiceEngine.isAnotherBotSpeaking(botId)) sayWhatWaits(botId);
    };
    let isOtherSpeaking = false;
    const watch = setInterval(() => {
      const wasOtherSpeaking = isOtherSpeaking;
      isOtherSpeaking = botVoiceEngine.isAnotherBotSpeaking(botId);
      if (wasOtherSpeaking && !isOtherSpeaking) speak();
    }, missedEndMs);
    const stopListening = onBroadcast("vyra_swarm_bus", (signal) => {
      if (signal.type !== "swarm:voice-speaking-end") return;
      isOtherSpeaking = false;
      if (signal.isStopped) return;
      clearTimeout(start);
      start = setTimeout(speak, waitAfterSpeakerMs);
    });
    addEventListener("focus", speak);
    return () => {
      clearTimeout(start);
      clearInterval(watch);
      stopListening();
      removeEventListener("focus", speak);
    };
  }, [botId]);
}
