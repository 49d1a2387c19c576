import { request } from "#platform/http/request.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import type { CloudVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";
import { playRecording } from "../playback/play-recording.ts";
import { isKeptFile, loadKeptFile } from "./kept-file.ts";

type Speaker = Pick<VoiceEngine, "activeBotVoiceProfile" | "activeBotId">;

/** Lets the owner hear a bot in one of its moods: its recorded clip, else its voice. */
export function createEmotionAudition(engine: VoiceEngine): Pick<CloudVoiceMethods, "auditionBotEmotion"> {
  let loan: { to: Speaker; usual: Speaker } | null = null;

  return {
    async auditionBotEmotion(emotion, text, settings, profile, botId) {
      engine.stopSpeaking();
      engine.giveBackVoice?.();
      const { activeBotVoiceProfile, activeBotId } = engine;
      // The owner may have chosen another voice or bot since the last one began.
      const usual = loan && isSpeaker(loan.to) ? loan.usual : { activeBotVoiceProfile, activeBotId };
      const own = (loan = { to: { activeBotVoiceProfile: profile ?? usual.activeBotVoiceProfile, activeBotId: botId ?? usual.activeBotId }, usual });
      Object.assign(engine, own.to);
      engine.activeSpokenEmotion = emotion;
      try {
        await playMood(emotion, text, settings);
      } finally {
        if (loan === own) {
          if (isSpeaker(own.to)) Object.assign(engine, usual, { lockedTurnKokoroVoice: null, lockedTurnKokoroSpeed: null });
          loan = null;
        }
      }
    },
  };

  function isSpeaker({ activeBotVoiceProfile, activeBotId }: Speaker): boolean {
    return engine.activeBotVoiceProfile === activeBotVoiceProfile && engine.activeBotId === activeBotId;
  }

  async function playMood(emotion: string, text: string, settings: AppSettings): Promise<void> {
    const clips = engine.activeBotVoiceProfile?.emotionalAudioClips ?? {};
    const clip = clips[emotion] || (emotion === "flirty_pro" && clips.flirty) || "";
    const abortId = engine.speechAbortId;
    const sound = await loadClip(clip);
    if (abortId !== engine.speechAbortId) return;
    if (!sound) return engine.speak(text, settings);
    await playRecording(engine, { sound, text, emotion, statusMessage: `Playing custom "${emotion}" voice model...` });
  }
}

/** Only what the studio keeps itself: other people's bots have clips, too, and their addresses would see the owner. */
async function loadClip(clip: string): Promise<Blob | null> {
  if (clip.includes("botvoice_") && isKeptFile(clip)) return loadKeptFile(clip);
  const result = clip.startsWith("data:audio/") ? await request(clip) : null;
  return result?.ok ? result.response.blob().catch(() => null) : null;
}
