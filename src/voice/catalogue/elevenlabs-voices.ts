import type { VoicePreset } from "../voice-types.ts";

/** Until the owner's account has told its own. */
export const elevenLabsPresetVoices: readonly VoicePreset[] = [
  { id: "EXAVITQu4vr4xnSDxMaL", name: "Sarah (Warm Conversational Studio)", stability: 0.6, similarityBoost: 0.8, badge: "Your Grok Bot Voice" },
  { id: "21m00Tcm4TlvDq8ikWAM", name: "Rachel (Warm & Expressive)", stability: 0.55, similarityBoost: 0.8, badge: "Popular" },
  { id: "EXAVITQu4vr4xnSDxMaL", name: "Sarah (Conversational & Soft)", stability: 0.6, similarityBoost: 0.8 },
  { id: "cgSgspJ2msm6clMCkdW9", name: "Jessica (Playful & Friendly)", stability: 0.5, similarityBoost: 0.82 },
  { id: "FGY2WhTYpPnrIDTdsKH5", name: "Laura (Upbeat & Energetic)", stability: 0.55, similarityBoost: 0.8 },
  { id: "JBFqnCBsd6RMkjVDRZzb", name: "George (Warm Storyteller)", stability: 0.65, similarityBoost: 0.8 },
  { id: "pNInz6obpgDQGcFmaJgB", name: "Adam (Deep & Confident)", stability: 0.65, similarityBoost: 0.8 },
].map((voice) => ({ ...voice, category: "premade", modelId: "eleven_flash_v2" }));

/** The id of a voice as it was pasted, also within the address of its page; "" where none stands there. */
export function elevenLabsVoiceIdIn(text: string): string {
  const written = text.trim();
  return /^\w{10,}$/.test(written) ? written : (written.match(/(?<![a-z\d])[a-z\d]{20}(?![a-z\d])/gi)?.at(-1) ?? "");
}
