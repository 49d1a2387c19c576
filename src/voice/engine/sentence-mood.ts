import type { AppSettings } from "#settings/app-settings.ts";
import { inferParagraphStoryEmotion } from "../text/story-emotion.ts";
import type { VoiceEngineFields } from "./engine-context.ts";

type Speaker = Pick<VoiceEngineFields, "activeSpokenEmotion" | "activeVoiceMode">;

/** In what mood sentences are spoken one after the other. A story stays in the last one; all else goes back to the mood of the reply. */
export function moodsOf(speaker: Readonly<Speaker>, settings: AppSettings, sentences: readonly string[]): string[] {
  let mood = (speaker.activeSpokenEmotion || settings.botPersonality || "flirty_pro").toLowerCase();
  return sentences.map((sentence) => {
    const emotion = inferParagraphStoryEmotion(sentence, mood);
    if (speaker.activeVoiceMode === "storyteller") mood = emotion;
    return emotion;
  });
}

/** The mood of the sentence that comes now. */
export function enterMood(speaker: Speaker, settings: AppSettings, sentence: string): string {
  const [emotion = ""] = moodsOf(speaker, settings, [sentence]);
  if (speaker.activeVoiceMode === "storyteller") speaker.activeSpokenEmotion = emotion;
  return emotion;
}
