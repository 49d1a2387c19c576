import { request } from "#platform/http/request.ts";
import type { CloudVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";
import { isKeptFile, loadKeptFile } from "./kept-file.ts";

/** Lets the owner hear a bot in one of its moods: its recorded clip, else its voice. The engine stays with that bot. */
export function createEmotionAudition(engine: VoiceEngine): Pick<CloudVoiceMethods, "auditionBotEmotion"> {
  return {
    async auditionBotEmotion(emotion, text, settings, profile, botId) {
      engine.stopSpeaking();
      if (profile) engine.activeBotVoiceProfile = profile;
      if (botId) engine.activeBotId = botId;
      engine.activeSpokenEmotion = emotion;
      const clips = engine.activeBotVoiceProfile?.emotionalAudioClips ?? {};
      const clip = clips[emotion] || (emotion === "flirty_pro" && clips.flirty) || "";
      const abortId = engine.speechAbortId;
      const sound = await loadClip(clip);
      if (abortId !== engine.speechAbortId) return;
      if (!sound) return engine.speak(text, settings, { speakerBotId: botId });
      engine.pendingPlaybackMeta = {
        spokenText: text,
        emotion,
        gesture: engine.detectGestureFromText(text, emotion),
        vocalGesture: null,
        statusMessage: `Playing custom "${emotion}" voice model...`,
      };
      await engine.playAudioBlob(sound, abortId, 1, emotion);
      if (abortId !== engine.speechAbortId) return;
      engine.emitStatus({ isSpeaking: false, statusMessage: "", activeGesture: "none", activeEmotion: "neutral" });
    },
  };
}

/** Only what the studio keeps itself: other people's bots have clips, too, and their addresses would see the owner. */
async function loadClip(clip: string): Promise<Blob | null> {
  if (clip.includes("botvoice_") && isKeptFile(clip)) return loadKeptFile(clip);
  const result = clip.startsWith("data:audio/") ? await request(clip) : null;
  return result?.ok ? result.response.blob().catch(() => null) : null;
}
