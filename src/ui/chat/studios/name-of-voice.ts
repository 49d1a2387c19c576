import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { kokoroVoiceOptions } from "#voice/catalogue/kokoro-voices.ts";

/** What speaks where none of the menu's voices does. */
const voicesElsewhere: Readonly<Partial<Record<string, string>>> = { system: "This device's own", elevenlabs: "From ElevenLabs", f5tts: "From your F5-TTS server" };

export function isVoiceElsewhere({ engine = "" }: BotVoiceProfile): boolean {
  return Object.hasOwn(voicesElsewhere, engine);
}

/** What the owner knows a voice by. */
export function nameOfVoice({ engine = "", kokoroVoiceId, geminiVoiceName }: BotVoiceProfile): string | undefined {
  return voicesElsewhere[engine] ?? (engine === "kokoro" ? kokoroVoiceOptions.find(({ id }) => id === kokoroVoiceId)?.name : geminiVoiceName);
}
