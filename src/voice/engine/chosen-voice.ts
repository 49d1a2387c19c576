import { leavesNetwork } from "#models/local/leaves-network.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { withProtocol } from "#settings/provider-address.ts";
import { resolveVoicePersona, type VoicePersona } from "../catalogue/voice-personas.ts";
import type { TtsEngineId } from "../voice-types.ts";
import type { VoiceEngineFields } from "./engine-context.ts";

const engineIds: readonly TtsEngineId[] = ["gemini", "elevenlabs", "f5tts", "kokoro", "system"];

type Speaker = Pick<VoiceEngineFields, "activeBotVoiceProfile">;

/** Settings for one text that is spoken by this engine, whatever voice the bot has. */
export interface SpeechSettings extends AppSettings {
  speechEngineOverride?: TtsEngineId;
}

/** The bot's own voice goes before the owner's settings. */
export function resolveEffectiveTtsEngine({ activeBotVoiceProfile }: Speaker, settings: SpeechSettings): TtsEngineId {
  const chosen = settings.speechEngineOverride || activeBotVoiceProfile?.engine || settings.ttsEngine;
  const engineId = engineIds.find((id) => id === chosen) ?? "gemini";
  const isCloud = engineId === "gemini" || engineId === "elevenlabs" || (engineId === "f5tts" && leavesNetwork(f5ServerOf(settings.f5ttsUrl), ""));
  // Without the owner's key there is nothing to look ahead with, either.
  const isWithoutKey = engineId === "gemini" && !settings.providers.gemini_byok.apiKey.trim();
  return isWithoutKey || (isCloud && isLocalOnly(settings)) ? "kokoro" : engineId;
}

export function f5ServerOf(address = ""): string {
  return withProtocol(address.trim() || "127.0.0.1:7860").replace(/\/+$/, "");
}

export function geminiVoiceNameOf({ activeBotVoiceProfile }: Speaker, settings: AppSettings): string {
  return (activeBotVoiceProfile?.geminiVoiceName || settings.geminiVoice || "Aoede").trim();
}

/** What Gemini knows the voice by. A bot's own goes before those that everybody has. */
export function geminiVoiceOf(speaker: Speaker, settings: AppSettings): string {
  return speaker.activeBotVoiceProfile?.persistentGeminiVoiceId || geminiVoiceNameOf(speaker, settings);
}

/** The local voice of the bot, else the one that the owner has chosen, or that stands in for his cloud voice. */
export function localVoiceIdOf(speaker: Speaker, settings: AppSettings): string {
  const chosen = settings.ttsEngine === "kokoro" ? settings.kokoroVoice : "";
  return speaker.activeBotVoiceProfile?.kokoroVoiceId || chosen || personaOf(speaker, settings).kokoroVoiceId;
}

/** How fast the owner wants to hear every voice. Bots have a pace of their own beside it. */
export function paceOf({ voiceRate }: AppSettings): number {
  return Math.min(2, Math.max(0.5, voiceRate || 1));
}

export function personaOf(speaker: Speaker, settings: AppSettings): Readonly<VoicePersona> {
  return resolveVoicePersona(geminiVoiceNameOf(speaker, settings));
}
