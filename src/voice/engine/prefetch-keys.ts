import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";

/** Under these, `prefetchedAudioMap` holds what is rendered ahead: look-ahead and playback must name a sentence alike. */
export function geminiPrefetchKey(voice: string, sentence: string): string {
  return `gemini::${voice}::${sentence.trim()}`;
}

/** The voice as it will be heard, after accent and lock. */
export function kokoroPrefetchKey(voiceId: string, profile: BotVoiceProfile | null, sentence: string): string {
  return `${voiceId}:${profile?.accent || "std"}:${profile?.speechImpediments?.join(",") ?? ""}::${sentence.trim()}`;
}
