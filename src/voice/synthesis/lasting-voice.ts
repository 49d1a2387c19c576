/*
 * Has the host create a voice at Gemini that lasts, from the bot's persona and manner of speaking,
 * and hands back a profile that carries the new voice's id. Failures come back as a result with ok
 * false and the profile as it was, so a caller reads the result and needs no catch. The function
 * that puts the manner into words is exported for other voices to use.
 */
import { reasonOf } from "#common/text/reason-of.ts";
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { accessTo } from "#models/clients/reach-provider.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { buildAccentStylePrompt } from "../catalogue/accents.ts";
import { buildImpedimentStylePrompt } from "../catalogue/speech-impediments.ts";
import type { CloudVoiceMethods, VoiceEngine } from "../engine/engine-context.ts";

const usualStyle = "Warm, expressive, natural human companion voice with clear studio diction.";

export function createLastingVoice(engine: VoiceEngine): Pick<CloudVoiceMethods, "mintPersistentCloudVoiceForProfile"> {
  return {
    async mintPersistentCloudVoiceForProfile(profile, { botId = engine.activeBotId, botName = "" } = {}) {
      const failed = (error: string) => ({ ok: false as const, error, updatedProfile: profile });
      // The host's method may be absent as well as the host itself; both end here, before the key
      // is read.
      const create = getShellBridge()?.createPersistentGeminiVoice;
      if (!create) return failed("A lasting cloud voice needs the studio's host.");
      try {
        const { baseUrl: address, apiKey: geminiKey, provider } = accessTo(loadSettings(), "gemini_byok", "");
        // Empty parts are dropped before the join, so no stray ". " remains: "Calm", "" and "Soft
        // lisp" give "Calm. Soft lisp". If nothing is left, the usual style stands in.
        const prompt = [profile.voicePersonaPrompt, ...mannerOf(profile)].filter(Boolean).join(". ") || usualStyle;
        const created = await create({ botId, botName, prompt, baseVoice: profile.geminiVoiceName || "Aoede", geminiKey, address });
        if (!created.ok) return failed(created.error);
        const { voiceId, model, inputTokens, outputTokens } = created;
        if (model) tokenUsageMeter.recordAuxiliaryUsage({ provider: provider.id, model, inputTokens, outputTokens });
        // Another bot may be speaking.
        if (engine.activeBotVoiceProfile && engine.activeBotId === botId) engine.activeBotVoiceProfile.persistentGeminiVoiceId = voiceId;
        // The caller gets a copy, and its own profile object is not written to here. The engine's
        // active profile above is changed in place, so that the next sentence can use the voice.
        return { ok: true, voiceId, updatedProfile: { ...profile, persistentGeminiVoiceId: voiceId, updatedAt: Date.now() } };
      } catch (error) {
        return failed(reasonOf(error));
      }
    },
  };
}

/** How the owner wants the voice to speak, in words for models. */
export function mannerOf(profile: BotVoiceProfile): string[] {
  const { accent = "", accentIntensity, speechImpediments = [], impedimentIntensity } = profile;
  return [buildAccentStylePrompt(accent, accentIntensity), buildImpedimentStylePrompt(speechImpediments, impedimentIntensity, profile)];
}
