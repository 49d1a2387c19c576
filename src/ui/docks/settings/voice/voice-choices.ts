/*
 * Turns the voice catalogues and the browser's own voices into the value, label and hint that
 * selectors show. It also settles which engine counts as chosen when the stored one isn't on
 * offer.
 */
import type { AppSettings } from "#settings/app-settings.ts";
import { kokoroVoiceOptions } from "#voice/catalogue/kokoro-voices.ts";
import { geminiVoicePersonaTable } from "#voice/catalogue/voice-personas.ts";
import type { TtsEngineId } from "#voice/voice-types.ts";

export interface VoiceChoice {
  value: string;
  label: string;
  hint?: string;
}

/**
 * Typing the value as TtsEngineId keeps an unknown engine out of this list when it is compiled.
 */
export const engineChoices: readonly (VoiceChoice & { value: TtsEngineId })[] = [
  { value: "gemini", label: "Google Gemini", hint: "With your Gemini key. Without one, this computer speaks." },
  { value: "kokoro", label: "This computer", hint: "Free and offline, after a download." },
  { value: "system", label: "Your system's voice", hint: "Plainer, and needs nothing." },
  { value: "elevenlabs", label: "ElevenLabs", hint: "With your ElevenLabs key." },
  { value: "f5tts", label: "F5-TTS", hint: "A server of your own that copies a recorded voice." },
];

export function chosenEngine({ ttsEngine }: AppSettings): TtsEngineId {
  // Stored settings may hold an id that this list lacks, or none. The search makes sure that what
  // comes back is one of the choices.
  return engineChoices.find(({ value }) => value === ttsEngine)?.value ?? "gemini";
}

export const geminiVoices: readonly VoiceChoice[] = geminiVoicePersonaTable.map(({ geminiVoiceName, gender, stylePrompt }) => ({
  value: geminiVoiceName, label: `${geminiVoiceName} (${gender})`, hint: stylePrompt,
}));

/**
 * The badge is dropped if it is empty, along with its dot. Accent "British" and gender "Female"
 * give "British, female", and a badge "Warm" makes it "British, female • Warm".
 */
export const localVoices: readonly VoiceChoice[] = kokoroVoiceOptions.map(({ id, name, accent, gender, badge }) => ({
  value: id, label: name, hint: [`${accent}, ${gender.toLowerCase()}`, badge].filter(Boolean).join(" • "),
}));

/** Of thousands, those that speak the owner's language. */
export function systemVoicesFor(language: string, voices: readonly SpeechSynthesisVoice[]): VoiceChoice[] {
  // Only the language counts, not the region: "de-AT" becomes "de" and so also finds a voice for
  // "de-DE".
  const own = language.slice(0, 2).toLowerCase();
  const fitting = voices.filter(({ lang }) => lang.toLowerCase().startsWith(own));
  // If no voice fits, all are offered, so the list is empty only when the browser reports none.
  return (fitting.length > 0 ? fitting : voices).map(({ voiceURI, name, lang }) => ({ value: voiceURI, label: `${name} (${lang})` }));
}
