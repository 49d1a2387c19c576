/** How an emotion colours the local voice. */
export interface EmotionStyle {
  /** The helping voice's share in the sound of the voice. */
  timbreWeight: number;
  /** Its share in the melody. */
  prosodyWeight: number;
  pitchContourScale: number;
  breathinessMix: number;
  speedMultiplier: number;
  warmthTilt: number;
}

type Row = readonly [timbre: number, prosody: number, pitch: number, breath: number, speed: number, warmth: number];

const whispered: Row = [0.08, 0.44, 0.94, 0.14, 0.93, 0.22];
const plain: Row = [0.06, 0.35, 1.02, 0.03, 1, 0.08];
/** The first that fits counts. */
const rows: readonly (readonly [emotions: RegExp, row: Row])[] = [
  [/whisper|intimate/, whispered],
  [/flirt|teas|passionate/, [0.06, 0.38, 1.06, 0.07, 0.97, 0.16]],
  [/excit|hyped|triumph/, [0.07, 0.42, 1.14, 0.01, 1.07, -0.05]],
  [/deescalat|empath|comfort|apolog/, [0.05, 0.39, 0.96, 0.09, 0.94, 0.2]],
  [/sassy|playful|witty/, [0.06, 0.39, 1.09, 0.03, 1.03, 0.05]],
  [/sarcas|dry|jealous/, [0.05, 0.36, 0.91, 0.02, 0.95, 0.08]],
  [/urgent|alert|angry/, [0.07, 0.41, 1.12, 0.01, 1.08, -0.08]],
  [/sleep|tired|yawn/, [0.06, 0.4, 0.9, 0.12, 0.89, 0.24]],
  [/shy|blush|plead|cute/, [0.06, 0.39, 1.05, 0.08, 0.95, 0.14]],
  [/curious|question|think/, [0.05, 0.36, 1.08, 0.03, 0.99, 0.06]],
  [/warm|lov|happy|proud/, [0.06, 0.37, 1.04, 0.05, 0.99, 0.12]],
];

const maleHelpers: readonly (readonly [RegExp, string])[] = [
  [/whisper|sleepy|sad/, "am_echo"],
  [/excited|happy|sassy|playful/, "am_puck"],
  [/angry|urgent|shout/, "am_onyx"],
];
const femaleHelpers: readonly (readonly [RegExp, string])[] = [
  [/whisper|passionate|sleepy/, "af_nicole"],
  [/excited|happy|triumphant/, "af_nova"],
  [/sad|heartbroken|afraid|comforting/, "af_kore"],
];

export function emotionStyle(emotion: string, isWhisper: boolean): EmotionStyle {
  const row = isWhisper ? whispered : (rows.find(([emotions]) => emotions.test(emotion))?.[1] ?? plain);
  const [timbreWeight, prosodyWeight, pitchContourScale, breathinessMix, speedMultiplier, warmthTilt] = row;
  return { timbreWeight, prosodyWeight, pitchContourScale, breathinessMix, speedMultiplier, warmthTilt };
}

/** The voice that an emotion leans towards. */
export function emotionHelperVoice(baseVoice: string, emotion: string, isWhisper: boolean): string {
  const isMale = /^[ab]m_/.test(baseVoice);
  const isBritish = baseVoice.startsWith("b");
  const helper = (isMale ? maleHelpers : femaleHelpers).find(([emotions]) => emotions.test(isWhisper ? "whisper" : emotion))?.[1];
  if (helper) return helper;
  if (isMale) return isBritish ? "bm_fable" : "am_michael";
  return isBritish ? "bf_isabella" : "af_bella";
}
