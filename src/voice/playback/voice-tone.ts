import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { BrandConfig } from "#settings/brand-config.ts";

export interface VoiceTone {
  bands: readonly BiquadFilterOptions[];
  /** Below 1 the voice is slower and deeper. */
  pitchRate: number;
  /** 0 to 1. */
  reverb: number;
}

export interface Delivery {
  isWhispered: boolean;
  wantsGrin: boolean;
}

/** Profiles come from other people, too. */
const mostGainDb = 12;
/** What a slider adds at its end. */
const sliderGainDb = 4;
const [chestHz, smileHz, airHz] = [175, 3100, 8500];

const preset = BrandConfig.masteringPreset.oriwen;
const studioBands: readonly BiquadFilterOptions[] = [
  { type: "lowshelf", frequency: preset.lowShelfHz, gain: preset.lowShelfGainDb },
  { type: "peaking", frequency: preset.warmMidHz, Q: preset.warmMidQ, gain: preset.warmMidGainDb },
  { type: "highshelf", frequency: preset.crispHighShelfHz, gain: preset.crispHighShelfGainDb },
  { type: "peaking", frequency: preset.silkAirHz, Q: preset.silkAirQ, gain: preset.silkAirGainDb },
];

/** How a voice is to sound: a bot's by its own profile, the studio's as it is mastered. */
export function toneOf(profile: BotVoiceProfile | null, { isWhispered, wantsGrin }: Delivery): VoiceTone {
  return {
    bands: [
      { type: "highpass", frequency: preset.subCutHz },
      ...(profile ? bandsOf(profile) : studioBands),
      // A whisper is heard by its missing chest, and a grin by its brighter vowels.
      band("lowshelf", chestHz, isWhispered ? -3 : 0),
      band("peaking", smileHz, wantsGrin ? 2 : 0),
    ],
    pitchRate: profile ? 1 : preset.pitchRate,
    reverb: profile ? 0 : preset.cosmicReverbWet,
  };
}

function bandsOf({ eqWarmthDb = 1.5, smileFormantBoostDb = 3.4, eqAirDb = 3.2, femininity, masculinity }: BotVoiceProfile): BiquadFilterOptions[] {
  const brightness = sliderGain(femininity);
  return [
    band("lowshelf", chestHz, eqWarmthDb + sliderGain(masculinity)),
    band("peaking", smileHz, smileFormantBoostDb + brightness),
    band("highshelf", airHz, eqAirDb + brightness),
  ];
}

function band(type: BiquadFilterType, frequency: number, gain: number): BiquadFilterOptions {
  return { type, frequency, gain: Math.min(mostGainDb, Math.max(-mostGainDb, gain)) };
}

function sliderGain(slider = 50): number {
  return ((slider - 50) / 50) * sliderGainDb;
}
