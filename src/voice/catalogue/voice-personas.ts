/**
 * Maps a Gemini voice name to a persona: a local voice, a base pitch and rate, and a style prompt.
 * The table is indexed once by name in small letters, and resolveVoicePersona reads that index. It
 * gives a persona for every input, so callers need no check for a missing one; chosen-voice.ts
 * takes the local voice from it when neither the bot nor the owner has named one.
 */
export interface VoicePersona {
  /**
   * Written here as it is shown. Capitals don't matter for the lookup.
   */
  geminiVoiceName: string;
  /** The local voice that stands in for it. */
  kokoroVoiceId: string;
  /**
   * Lies between 0.88 (Algenib) and 1.1 (Zephyr) in the table.
   */
  basePitch: number;
  /**
   * Lies between 0.93 (Achernar) and 1.06 (Zephyr, Sadachbia) in the table.
   */
  baseRate: number;
  /**
   * Matches the local voice of the same row: the second letter of its id is f for Female and m for
   * Male. Keep both in step when a row changes.
   */
  gender: "Female" | "Male";
  stylePrompt: string;
}

/**
 * Several names share a local voice, and then pitch and rate keep them apart: Zephyr and Laomedeia
 * both use af_sky, at 1.1 and 1.06 against 1.05 and 1.03. The local ids have to exist among the
 * Kokoro voices, which the type doesn't check. The order of the rows has no effect on the lookup
 * as long as the names differ.
 */
export const geminiVoicePersonaTable: readonly Readonly<VoicePersona>[] = [
  { geminiVoiceName: "Aoede", kokoroVoiceId: "af_heart", basePitch: 1.03, baseRate: 1, gender: "Female", stylePrompt: "Warm, melodic, flirty & naturally expressive companion voice" },
  { geminiVoiceName: "Kore", kokoroVoiceId: "af_kore", basePitch: 1, baseRate: 1.04, gender: "Female", stylePrompt: "Crisp, confident, energetic co-pilot & engineer tone" },
  { geminiVoiceName: "Leda", kokoroVoiceId: "af_bella", basePitch: 0.96, baseRate: 0.94, gender: "Female", stylePrompt: "Sultry, soft, intimate, soothing & deeply empathetic voice" },
  { geminiVoiceName: "Zephyr", kokoroVoiceId: "af_sky", basePitch: 1.1, baseRate: 1.06, gender: "Female", stylePrompt: "Playful, cheerful, upbeat, fast-paced gamer co-pilot energy" },
  { geminiVoiceName: "Callirrhoe", kokoroVoiceId: "af_jessica", basePitch: 1.05, baseRate: 1.03, gender: "Female", stylePrompt: "Smooth, sassy, clever & teasing vocal attitude" },
  { geminiVoiceName: "Despina", kokoroVoiceId: "bf_emma", basePitch: 0.98, baseRate: 0.97, gender: "Female", stylePrompt: "Rich, poised, British executive storyteller & smart butler tone" },
  { geminiVoiceName: "Puck", kokoroVoiceId: "am_puck", basePitch: 1.05, baseRate: 1.05, gender: "Male", stylePrompt: "Charismatic, playful, witty & lively male companion" },
  { geminiVoiceName: "Fenrir", kokoroVoiceId: "am_fenrir", basePitch: 0.89, baseRate: 0.96, gender: "Male", stylePrompt: "Deep, resonant, tactical & commanding male voice" },
  { geminiVoiceName: "Charon", kokoroVoiceId: "am_echo", basePitch: 0.94, baseRate: 0.95, gender: "Male", stylePrompt: "Calm, smooth, grounded & analytical male voice" },
  { geminiVoiceName: "Orus", kokoroVoiceId: "am_michael", basePitch: 0.98, baseRate: 1.01, gender: "Male", stylePrompt: "Warm, friendly, natural & approachable male voice" },
  { geminiVoiceName: "Sulafat", kokoroVoiceId: "af_heart", basePitch: 0.99, baseRate: 0.98, gender: "Female", stylePrompt: "Velvety, deeply warm, affectionate & emotionally expressive voice" },
  { geminiVoiceName: "Autonoe", kokoroVoiceId: "af_nova", basePitch: 1.06, baseRate: 1.04, gender: "Female", stylePrompt: "Bright, radiant, lively & expressive female tone" },
  { geminiVoiceName: "Laomedeia", kokoroVoiceId: "af_sky", basePitch: 1.05, baseRate: 1.03, gender: "Female", stylePrompt: "Upbeat, curious, charming & conversational voice" },
  { geminiVoiceName: "Pulcherrima", kokoroVoiceId: "bf_isabella", basePitch: 1.01, baseRate: 1, gender: "Female", stylePrompt: "Poised, elegant, charismatic & confident studio voice" },
  { geminiVoiceName: "Vindemiatrix", kokoroVoiceId: "af_nicole", basePitch: 0.97, baseRate: 0.95, gender: "Female", stylePrompt: "Gentle, calm, soothing & thoughtful female voice" },
  { geminiVoiceName: "Erinome", kokoroVoiceId: "af_sarah", basePitch: 1.01, baseRate: 1.01, gender: "Female", stylePrompt: "Clear, articulate, polished & precise studio voice" },
  { geminiVoiceName: "Achernar", kokoroVoiceId: "af_bella", basePitch: 0.98, baseRate: 0.93, gender: "Female", stylePrompt: "Soft, intimate, close-mic breathy & expressive voice" },
  { geminiVoiceName: "Gacrux", kokoroVoiceId: "af_river", basePitch: 0.94, baseRate: 0.98, gender: "Female", stylePrompt: "Mature, grounded, assured & steady executive voice" },
  { geminiVoiceName: "Achird", kokoroVoiceId: "am_liam", basePitch: 1.03, baseRate: 1.02, gender: "Male", stylePrompt: "Friendly, youthful, warm & approachable male voice" },
  { geminiVoiceName: "Algieba", kokoroVoiceId: "am_echo", basePitch: 0.95, baseRate: 0.97, gender: "Male", stylePrompt: "Smooth, velvety & relaxed studio host voice" },
  { geminiVoiceName: "Enceladus", kokoroVoiceId: "am_eric", basePitch: 0.98, baseRate: 0.95, gender: "Male", stylePrompt: "Breathy, soft & emotionally nuanced male voice" },
  { geminiVoiceName: "Algenib", kokoroVoiceId: "am_onyx", basePitch: 0.88, baseRate: 0.96, gender: "Male", stylePrompt: "Textured, gravelly & bold baritone voice" },
  { geminiVoiceName: "Alnilam", kokoroVoiceId: "am_adam", basePitch: 0.92, baseRate: 1, gender: "Male", stylePrompt: "Firm, direct & authoritative male leadership voice" },
  { geminiVoiceName: "Iapetus", kokoroVoiceId: "am_michael", basePitch: 1, baseRate: 1, gender: "Male", stylePrompt: "Clear, balanced & natural everyday male voice" },
  { geminiVoiceName: "Rasalgethi", kokoroVoiceId: "bm_daniel", basePitch: 1, baseRate: 1.03, gender: "Male", stylePrompt: "Informative, crisp & articulate specialist voice" },
  { geminiVoiceName: "Sadachbia", kokoroVoiceId: "am_puck", basePitch: 1.04, baseRate: 1.06, gender: "Male", stylePrompt: "Lively, animated & dynamic storyteller voice" },
  { geminiVoiceName: "Sadaltager", kokoroVoiceId: "bm_george", basePitch: 0.94, baseRate: 0.96, gender: "Male", stylePrompt: "Knowledgeable, calm & mentor-like male voice" },
  { geminiVoiceName: "Schedar", kokoroVoiceId: "bm_lewis", basePitch: 0.97, baseRate: 0.99, gender: "Male", stylePrompt: "Even, steady & composed male co-pilot voice" },
  { geminiVoiceName: "Umbriel", kokoroVoiceId: "am_eric", basePitch: 0.99, baseRate: 0.98, gender: "Male", stylePrompt: "Easy-going, relaxed & casual male companion voice" },
  { geminiVoiceName: "Zubenelgenubi", kokoroVoiceId: "bm_fable", basePitch: 0.9, baseRate: 0.96, gender: "Male", stylePrompt: "Casual, resonant & deep male conversational voice" },
];

/**
 * Built once when the module loads, so rows are found without a search. Two names that differ only
 * in capitals would share a key, and the later row would win.
 */
const personasByName = new Map(geminiVoicePersonaTable.map((persona) => [persona.geminiVoiceName.toLowerCase(), persona]));

/**
 * " puck " finds the row of Puck. A name outside the table keeps its own spelling and gets a
 * general female persona with af_heart, so a voice that only Gemini knows still has a local one. A
 * known name returns the table's own row, not a copy: a change to it would reach every later
 * caller.
 */
export function resolveVoicePersona(geminiVoiceName?: string): Readonly<VoicePersona> {
  // With || a name of nothing but spaces also becomes Aoede. With ?? it would pass as a blank name
  // and end in the general persona.
  const name = geminiVoiceName?.trim() || "Aoede";
  return personasByName.get(name.toLowerCase()) ?? {
    geminiVoiceName: name, kokoroVoiceId: "af_heart", basePitch: 1.02, baseRate: 1, gender: "Female", stylePrompt: "Warm, expressive human companion voice",
  };
}
