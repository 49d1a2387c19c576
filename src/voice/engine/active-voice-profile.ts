/*
 * Puts a bot's profile on the shared engine with its gaps filled, and clears the local voice and
 * speed locked for a turn.
 */
import type { StatusMethods, VoiceEngine } from "./engine-context.ts";

const engines = ["elevenlabs", "f5tts", "kokoro", "system"];

export function createActiveVoiceProfile(engine: VoiceEngine): Pick<StatusMethods, "setActiveBotVoiceProfile"> {
  return {
    setActiveBotVoiceProfile(profile, botId) {
      engine.giveBackVoice = null;
      // No profile stays as it is. An engine outside the list becomes gemini.
      engine.activeBotVoiceProfile = profile && {
        ...profile,
        engine: engines.find((id) => id === profile.engine) ?? "gemini",
        geminiVoiceName: profile.geminiVoiceName || "Aoede",
        kokoroVoiceId: profile.kokoroVoiceId || "af_heart",
        basePitch: profile.basePitch ?? 1,
        baseRate: profile.baseRate ?? 1,
      };
      engine.lockedTurnKokoroVoice = null;
      engine.lockedTurnKokoroSpeed = null;
      if (botId) engine.activeBotId = botId;
    },
  };
}
