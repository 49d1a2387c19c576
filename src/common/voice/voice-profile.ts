import { z } from "zod";

const text = z.string().optional().catch(undefined);
const number = z.number().optional().catch(undefined);

/** How a bot comes across; the numbers go from 0 to 100. */
const traitsSchema = z.object({ flirtiness: number, sass: number, energy: number, empathy: number, humor: number, defaultMood: text });

/** How a bot, or a docked platform, speaks. What is missing, the engine fills in. */
export const botVoiceProfileSchema = z.looseObject({
  /** "gemini", "kokoro", "elevenlabs", "f5tts" or "system"; anything else speaks as "gemini". */
  engine: text,
  geminiVoiceName: text,
  kokoroVoiceId: text,
  /** Blended into the local voice, with this weight. */
  secondaryKokoroVoiceId: text,
  kokoroBlendWeight: number,
  /** The style in words, for voices that take a prompt. */
  voicePersonaPrompt: text,
  basePitch: number,
  baseRate: number,
  eqWarmthDb: number,
  smileFormantBoostDb: number,
  eqAirDb: number,
  exaggeration: number,
  cfgWeight: number,
  /** The clip that the voice was cloned from. */
  referenceAudioUrl: text,
  referenceAudioName: text,
  /** Recorded clips by emotion. */
  emotionalAudioClips: z.record(z.string(), z.string()).optional().catch(undefined),
  elevenlabsVoiceId: text,
  persistentGeminiVoiceId: text,
  accent: text,
  /** These and the sliders below: 0 to 100. */
  accentIntensity: number,
  speechImpediments: z.array(z.string()).optional().catch(undefined),
  impedimentIntensity: number,
  femininity: number,
  masculinity: number,
  breathinessLevel: number,
  /** Of the voice's own pace and pitch: at 50 they are as they are. */
  speed: number,
  pitch: number,
  traits: traitsSchema.optional().catch(undefined),
  /** The owner has chosen the gender: nothing corrects it. */
  userForcedGender: z.boolean().optional().catch(undefined),
  /** It came with the voices for all bots, and nobody has changed it since: it goes with them. */
  isGivenToAll: z.literal(true).optional().catch(undefined),
  /** The face that the voice belongs to. */
  boundFaceId: text,
  updatedAt: number,
});
export type BotVoiceProfile = z.infer<typeof botVoiceProfileSchema>;

/** What a level of `speed` or `pitch` multiplies. */
export function factorOfLevel(level = 50): number {
  return 1 + (level - 50) / 125;
}
