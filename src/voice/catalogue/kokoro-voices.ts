/**
 * Lists the local voices for the menus and decides which voice id really speaks for a chosen one.
 * The list and the replacement stand apart: aoede_local_hd and af_bella can still be chosen and
 * keep their names and badges, but speakingVoiceOf turns both into af_heart. Whoever needs the id
 * for sound has to pass it through that function, while menus show the chosen id.
 */
const hoarseVoices = ["aoede_local_hd", "af_bella"];

/** For a hoarse voice the warmest one speaks. */
export function speakingVoiceOf(voiceId: string): string {
  // Only an exact id is replaced: "af_bella" gives "af_heart", while "bm_lewis" or an id outside
  // the list comes back unchanged. Since af_heart isn't in the hoarse list, a second pass changes
  // nothing.
  return hoarseVoices.includes(voiceId) ? "af_heart" : voiceId;
}

interface KokoroVoiceOption {
  /**
   * Unique in the list. The persona table names these ids as plain strings, so a renamed id breaks
   * that link without a type error.
   */
  id: string;
  name: string;
  /**
   * Agrees with the first letter of ids such as af_sky or bm_fable: a for American, b for British.
   * The second letter gives the gender. The two blends at the top don't follow this pattern.
   */
  accent: "American" | "British";
  gender: "Female" | "Male";
  badge?: string;
}

/** The voices that this computer has itself, in the order of the menus. The first two are the studio's own blends. */
export const kokoroVoiceOptions: readonly Readonly<KokoroVoiceOption>[] = [
  { id: "oriwen_signature_hd", name: "✦ Oriwen (5B Fenrir Chest + Deep Velvet Broadcast)", accent: "American", gender: "Female", badge: "Oriwen Default ✦" },
  { id: "aoede_local_hd", name: "Aoede-Local HD (Warm Expressive + Silk Breath)", accent: "American", gender: "Female", badge: "Studio Local ★" },
  { id: "af_heart", name: "Heart (Warm & Natural)", accent: "American", gender: "Female", badge: "Recommended" },
  { id: "af_bella", name: "Bella (Expressive)", accent: "American", gender: "Female", badge: "Top Rated" },
  { id: "af_nicole", name: "Nicole (Soft & Calm)", accent: "American", gender: "Female" },
  { id: "af_sarah", name: "Sarah (Clear & Professional)", accent: "American", gender: "Female" },
  { id: "af_sky", name: "Sky (Bright & Friendly)", accent: "American", gender: "Female" },
  { id: "af_nova", name: "Nova (Energetic)", accent: "American", gender: "Female" },
  { id: "af_alloy", name: "Alloy (Balanced)", accent: "American", gender: "Female" },
  { id: "af_aoede", name: "Aoede (Melodic)", accent: "American", gender: "Female" },
  { id: "af_jessica", name: "Jessica (Conversational)", accent: "American", gender: "Female" },
  { id: "af_kore", name: "Kore (Crisp)", accent: "American", gender: "Female" },
  { id: "af_river", name: "River (Smooth)", accent: "American", gender: "Female" },
  { id: "am_michael", name: "Michael (Natural & Clear)", accent: "American", gender: "Male", badge: "Recommended" },
  { id: "am_adam", name: "Adam (Deep & Confident)", accent: "American", gender: "Male" },
  { id: "am_fenrir", name: "Fenrir (Bold & Resonant)", accent: "American", gender: "Male", badge: "Top Rated" },
  { id: "am_puck", name: "Puck (Upbeat & Lively)", accent: "American", gender: "Male" },
  { id: "am_echo", name: "Echo (Smooth)", accent: "American", gender: "Male" },
  { id: "am_eric", name: "Eric (Conversational)", accent: "American", gender: "Male" },
  { id: "am_liam", name: "Liam (Warm)", accent: "American", gender: "Male" },
  { id: "am_onyx", name: "Onyx (Authoritative)", accent: "American", gender: "Male" },
  { id: "bf_emma", name: "Emma (Refined & Natural)", accent: "British", gender: "Female", badge: "Recommended" },
  { id: "bf_isabella", name: "Isabella (Expressive)", accent: "British", gender: "Female" },
  { id: "bf_alice", name: "Alice (Clear)", accent: "British", gender: "Female" },
  { id: "bf_lily", name: "Lily (Gentle)", accent: "British", gender: "Female" },
  { id: "bm_george", name: "George (Classic & Warm)", accent: "British", gender: "Male", badge: "Recommended" },
  { id: "bm_fable", name: "Fable (Storytelling)", accent: "British", gender: "Male" },
  { id: "bm_daniel", name: "Daniel (Crisp)", accent: "British", gender: "Male" },
  { id: "bm_lewis", name: "Lewis (Conversational)", accent: "British", gender: "Male" },
];
