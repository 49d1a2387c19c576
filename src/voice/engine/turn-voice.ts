/*
 * Decides the voice, speed, pitch and breaths of a reply. Pace and pitch are worked out from the
 * bot's profile, the mode and the emotion, then kept within the bounds of the first pace that
 * fits. The local voice and its speed are fixed at the first request and stay on the engine until
 * `resetStreamingSpeech`, which therefore belongs between replies.
 */
import { factorOfLevel } from "#common/voice/voice-profile.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { voiceDeliveryModes } from "../catalogue/delivery-modes.ts";
import { speakingVoiceOf } from "../catalogue/kokoro-voices.ts";
import { breathBefore } from "../synthesis/breath-sounds.ts";
import { cleanTextForSpeech } from "../text/speech-text.ts";
import { personaOf } from "./chosen-voice.ts";
import type { TurnVoiceMethods, VoiceEngine } from "./engine-context.ts";

interface Pace {
  /**
   * Parts of names in lower case: an emotion fits when it contains one of them.
   */
  emotions: readonly string[];
  /**
   * The factor is applied first, and the bounds then hold for the whole product, with profile and
   * mode included.
   */
  rate: readonly [factor: number, least: number, most: number];
  pitch: readonly [factor: number, least: number, most: number];
}

/** The first that fits counts; the last fits always. */
const paces: readonly Pace[] = [
  { emotions: ["whisper"], rate: [0.92, 0.76, 1.1], pitch: [0.95, 0.8, 1.15] },
  { emotions: ["deescalate", "empathetic", "calm"], rate: [0.95, 0.8, 1.15], pitch: [0.98, 0.85, 1.15] },
  { emotions: ["upset", "frustrated"], rate: [0.95, 0.82, 1.2], pitch: [0.92, 0.8, 1.15] },
  { emotions: ["excited", "happy"], rate: [1.05, 0.84, 1.3], pitch: [1.06, 0.85, 1.25] },
  { emotions: ["playful", "amused", "sassy"], rate: [1.03, 0.84, 1.25], pitch: [1.03, 0.85, 1.22] },
  { emotions: [""], rate: [0.98, 0.8, 1.22], pitch: [1.01, 0.84, 1.2] },
];

/** How a reply sounds, from its first sentence to its last. */
export function createTurnVoice(engine: VoiceEngine): TurnVoiceMethods {
  return {
    // The mode is looked up at each call, so a change of mode counts from the next text on.
    cleanTextForSpeech: (text, before) => cleanTextForSpeech(text, voiceDeliveryModes[engine.activeVoiceMode].preserveHeadersAndSteps, before),
    getEmotionalVoiceParams,

    // Only the first call of a reply looks at its arguments. Later ones get the same answer, even
    // if emotion, profile or settings have changed, so the voice doesn't jump between sentences.
    getLockedKokoroParams(settings, preferredVoice) {
      engine.lockedTurnKokoroVoice ??= localVoice(settings, preferredVoice);
      // Narrower than the bounds of the paces: a whisper at 0.79 is spoken at 0.94, while 1.05
      // stays as it is.
      engine.lockedTurnKokoroSpeed ??= clamp(getEmotionalVoiceParams(settings).rate, 0.94, 1.08);
      return { voice: engine.lockedTurnKokoroVoice, speed: engine.lockedTurnKokoroSpeed };
    },

    prependAcousticBreathOrSighToWav(wav, cues, wordCount) {
      if (!engine.humanExpressionsEnabled) return wav;
      const { kokoroVoiceId, geminiVoiceName, breathinessLevel } = engine.activeBotVoiceProfile ?? {};
      // The locked voice comes first, so that the breath belongs to the voice that speaks the
      // sentences.
      const voice = engine.lockedTurnKokoroVoice || kokoroVoiceId || geminiVoiceName || "af_heart";
      return breathBefore(wav, cues, wordCount, { voice, breathiness: breathinessLevel });
    },

    resetStreamingSpeech() {
      engine.spokenTagCompleted = false;
      engine.activeSpokenEmotion = "flirty_pro";
      engine.streamingSentenceQueue = [];
      engine.heardOfReply = "";
      engine.instructionalExtractedForCurrentTurn = false;
      engine.prefetchedAudioMap.clear();
      // Both locks are released together; otherwise the next reply would keep the voice or the
      // speed of this one.
      engine.lockedTurnKokoroVoice = null;
      engine.lockedTurnKokoroSpeed = null;
      engine.uncachedCloudCallsInCurrentTurn = 0;
    },
  };

  function getEmotionalVoiceParams(settings: AppSettings): { rate: number; pitch: number } {
    const profile = engine.activeBotVoiceProfile;
    const mode = voiceDeliveryModes[engine.activeVoiceMode];
    const isWhispering = engine.activeVoiceMode === "whisper_companion";
    // Whisper mode overrules any emotion. The bot's personality counts only while no emotion is
    // set.
    const emotion = (isWhispering ? "whisper" : engine.activeSpokenEmotion || settings.botPersonality || "flirty_pro").toLowerCase();
    const pace = paces.find(({ emotions }) => emotions.some((name) => emotion.includes(name)));
    const scaled = (base: number, [factor, least, most] = [1, 0.5, 2] as Pace["rate"]) => clamp(base * factor, least, most);
    // `||` makes a base of 0 count as not set, so it becomes 1 instead of silencing the product.
    return {
      rate: scaled((profile?.baseRate || 1) * factorOfLevel(profile?.speed) * mode.rateMultiplier, pace?.rate),
      pitch: scaled((profile?.basePitch || settings.voicePitch || 1) * factorOfLevel(profile?.pitch) * mode.pitchMultiplier, pace?.pitch),
    };
  }

  function localVoice(settings: AppSettings, preferredVoice?: string): string {
    // The bot's own voice wins over the one the caller prefers; the persona and the settings only
    // fill the gap.
    return speakingVoiceOf(engine.activeBotVoiceProfile?.kokoroVoiceId || preferredVoice || personaOf(engine, settings).kokoroVoiceId || settings.kokoroVoice);
  }
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
