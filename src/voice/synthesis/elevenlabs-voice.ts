/*
 * Speaks text through the ElevenLabs API and lists the voices of an account. A rendering picks
 * key, model and delivery from the settings, sends the text, records the estimated cost and
 * returns the sound, or throws so that the caller can turn to another voice. The listing answers
 * with a message for the owner instead, and falls back on the preset voices when the request
 * fails, the answer can't be read or the account is empty.
 */
import { z } from "zod";
import { lenient } from "#models/clients/provider-request.ts";
import { tokenUsageMeter, estimateTokens } from "#models/metering/token-usage-meter.ts";
import { request } from "#platform/http/request.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { elevenLabsPresetVoices } from "../catalogue/elevenlabs-voices.ts";
import type { VoicePreset } from "../voice-types.ts";

const service = "https://api.elevenlabs.io/v1";
const defaultVoice = "EXAVITQu4vr4xnSDxMaL";
const defaultModel = "eleven_flash_v2";
/** The default one reads everything as if it were English. */
const modelOfAllLanguages = "eleven_flash_v2_5";
const syncPatienceMs = 15_000;

/**
 * Stands in where the settings leave stability or similarity undefined; a setting of 0 is kept.
 */
export const usualDelivery = { stability: 0.6, similarity: 0.8 };

/** US dollars for a character; the quick models cost half. */
const price = { quick: 0.000_05, other: 0.000_1 };

/**
 * Only the id is indispensable. One voice without it makes the whole list unreadable, and the
 * preset voices are shown instead.
 */
const voiceSchema = z.object({
  voice_id: z.string(),
  name: lenient(z.string()),
  category: lenient(z.string()),
  preview_url: lenient(z.string()),
  settings: lenient(z.object({ stability: lenient(z.number()), similarity_boost: lenient(z.number()) })),
});

/**
 * The bot's own voice goes before the one in the settings. An empty string counts as not chosen in
 * both places.
 */
export function elevenLabsVoiceOf(ownVoice: string | undefined, { elevenlabsVoiceId }: AppSettings): string {
  return ownVoice || elevenlabsVoiceId || defaultVoice;
}

interface ElevenLabsSpeech {
  text: string;
  voiceId: string;
  emotion: string;
  isEnglish: boolean;
}

/** Speaks with the owner's own key: he pays for it. */
export async function renderWithElevenLabs({ text, voiceId, emotion, isEnglish }: ElevenLabsSpeech, settings: AppSettings, firstByteMs: number): Promise<Blob> {
  const apiKey = settings.elevenlabsApiKey?.trim();
  if (!apiKey) throw new Error("No ElevenLabs API key configured.");
  // A model set by the owner wins even if it doesn't suit the language of the reply.
  const model = settings.elevenlabsModelId || (isEnglish ? defaultModel : modelOfAllLanguages);
  const result = await request(`${service}/text-to-speech/${encodeURIComponent(voiceId)}`, {
    method: "POST",
    headers: { "Content-Type": "application/json", "xi-api-key": apiKey, Accept: "audio/mpeg" },
    body: JSON.stringify({ text, model_id: model, voice_settings: { ...deliveryOf(emotion, settings), use_speaker_boost: true } }),
    firstByteMs,
    silenceMs: firstByteMs,
  });
  // Without a status there is no response to read, so this must come before the response is taken
  // out. Error statuses pass through to the next check, which quotes the start of the service's
  // own explanation.
  if (!result.ok && result.reason !== "status") throw new Error(result.error);
  const { response } = result;
  if (!response.ok) throw new Error(`ElevenLabs HTTP ${response.status}: ${(await response.text().catch(() => "")).slice(0, 120)}`);
  // Recorded as soon as the service accepts, before the sound is read, so a download that breaks
  // off is still counted. By these prices, 1000 characters cost $0.05 with a flash or turbo model
  // and $0.10 with another.
  tokenUsageMeter.recordAuxiliaryUsage({
    provider: "elevenlabs",
    model,
    inputTokens: estimateTokens(text),
    fixedCostUsd: text.length * (/flash|turbo/.test(model) ? price.quick : price.other),
  });
  return response.blob();
}

function deliveryOf(emotion: string, { elevenlabsStability = usualDelivery.stability, elevenlabsSimilarity = usualDelivery.similarity }: AppSettings) {
  // Moves stability away from the owner's setting, within a limit: 0.6 becomes 0.48 here and 0.75
  // for a soothing mood, while 0.4 stops at 0.35. A mood that matches both patterns counts as
  // lively.
  const lively = /excited|playful|flirty/.test(emotion) && { stability: Math.max(0.35, elevenlabsStability - 0.12), style: 0.45 };
  const soothing = /deescalate|calm|empathetic/.test(emotion) && { stability: Math.min(0.85, elevenlabsStability + 0.15), style: 0.15 };
  return { similarity_boost: elevenlabsSimilarity, ...(lively || soothing || { stability: elevenlabsStability, style: 0.25 }) };
}

/** The voices of the owner's account; the best-known ones where they can't be had. */
export async function fetchElevenLabsVoices(apiKey: string): Promise<{ ok: boolean; voices: readonly VoicePreset[]; message: string }> {
  const key = apiKey.trim();
  const instead = (message: string) => ({ ok: false, voices: elevenLabsPresetVoices, message });
  if (!key) return instead("Enter your ElevenLabs API key first to sync your account voices.");
  const result = await request(`${service}/voices`, { headers: { "xi-api-key": key }, firstByteMs: syncPatienceMs, silenceMs: syncPatienceMs });
  // An error status still proves that the service was reached, so it gets a message of its own.
  if (!result.ok && result.reason === "status") {
    return instead(`ElevenLabs API returned status ${result.response.status}. Default catalog voices are loaded.`);
  }
  if (!result.ok) return instead(`Could not reach ElevenLabs (${result.error}). Default catalog voices are loaded.`);
  // A body that isn't JSON becomes undefined and fails the schema, so it ends in the message below
  // and not in an exception.
  const answer = z.object({ voices: z.array(voiceSchema) }).safeParse(await result.response.json().catch(() => undefined));
  if (!answer.success) return instead("Could not reach ElevenLabs (its answer can't be read). Default catalog voices are loaded.");
  const voices = answer.data.voices.map(presetOf);
  // The sync itself worked, hence ok, but an empty list would leave the owner nothing to choose
  // from.
  if (voices.length === 0) {
    return { ok: true, voices: elevenLabsPresetVoices, message: "Your ElevenLabs account has no voices yet. Default catalog voices are loaded." };
  }
  const known = ["Orsela", "Tesmire"].filter((name) => voices.some((voice) => voice.name.includes(name)));
  const including = known.length > 0 ? ` (including ${known.join(" / ")})` : "";
  return { ok: true, voices, message: `Synced ${voices.length} voice(s) from your ElevenLabs account${including}!` };
}

/**
 * Fills what the account leaves out: a voice without a name, or with an empty one, goes by its id.
 * The preview key is left off entirely when there is no address.
 */
function presetOf({ voice_id: id, name, category = "custom", preview_url: previewUrl, settings }: z.infer<typeof voiceSchema>): VoicePreset {
  return {
    id,
    name: name || id,
    category,
    stability: settings?.stability ?? 0.6,
    similarityBoost: settings?.similarity_boost ?? 0.8,
    modelId: defaultModel,
    badge: category === "cloned" || category === "generated" ? "Your Custom Voice" : "ElevenLabs",
    ...(previewUrl && { previewUrl }),
  };
}
