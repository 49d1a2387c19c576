import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { resolveVoicePersona } from "#voice/catalogue/voice-personas.ts";
import { genderOf, isMonstrousCharacter } from "./character-words.ts";
import { newVoice } from "./voice-profile.ts";

/** How a character speaks, by the first words that fit. */
const manners: readonly [words: RegExp, label: string, manner: BotVoiceProfile][] = [
  [/\bgoblins?\b/i, "Goblin", { accent: "sneaky_goblin" }],
  [/\bdwar(?:f|ven)\b/i, "Dwarf", { accent: "mountain_dwarf" }],
  [/\bel(?:f|ven|vish)\b/i, "Elf", { accent: "high_elf" }],
  [/\b(?:pixie|fairy|faerie)\b/i, "Pixie", { accent: "pixie_fairy" }],
  [/\b(?:lizard\w*|reptil\w*|dragon|snake)\b/i, "Lizardfolk", { accent: "lizardfolk_reptilian" }],
  [/\b(?:werewolf|lycan\w*)\b/i, "Werewolf", { accent: "werewolf_lycan" }],
  [/\b(?:ghost\w*|spirit|wisp|phantom)\b/i, "Spirit", { accent: "wisp_spirit", breathinessLevel: 70 }],
  [/\bvampir\w*\b/i, "Vampire", { speechImpediments: ["vampire_fangs"] }],
  [/\b(?:glitch\w*|broken robot|damaged android)\b/i, "Glitchy Android", { speechImpediments: ["glitchy_android"] }],
  [/\bscot(?:s|tish|land|s(?:wo)?man)?\b/i, "Scottish", { accent: "scottish_highland" }],
  [/\b(?:irish(?:(?:wo)?man)?|ireland)\b/i, "Irish", { accent: "irish_lilt" }],
  [/\b(?:australian?|aussie)\b/i, "Australian", { accent: "australian_outback" }],
  [/\bcockney\b/i, "Cockney", { accent: "london_cockney" }],
  [/\b(?:french(?:(?:wo)?man)?|france)\b/i, "French", { accent: "french_romantic" }],
  [/\bgermany?\b/i, "German", { accent: "german_precision" }],
  [/\brussian?\b/i, "Russian", { accent: "russian_slavic" }],
  [/\b(?:southern|texan|texas|cowboy|cowgirl)\b/i, "Southern", { accent: "southern_drawl" }],
  [/\bnew york(?:er)?\b/i, "New Yorker", { accent: "new_york" }],
];

/** The voice for a tone, by the first words that fit. */
const tones: readonly [words: RegExp, label: string, voices: { female: string; male: string }][] = [
  [/\b(?:british|english butler|english(?:wo)?man|england|britain|butler|posh)\b/i, "British", { female: "Despina", male: "Rasalgethi" }],
  [/\b(?:deep|command\w*|warrior|tactical|dark|gravel\w*)\b/i, "Commanding", { female: "Gacrux", male: "Fenrir" }],
  [/\b(?:sultry|seductive|intimate|breathy|whisper\w*)\b/i, "Intimate", { female: "Leda", male: "Enceladus" }],
  [/\b(?:play\w*|cheerful|energetic|upbeat|young|excited|bubbly)\b/i, "Playful", { female: "Zephyr", male: "Puck" }],
  [/\b(?:sass\w*|teasing|cheeky|witty)\b/i, "Sassy", { female: "Callirrhoe", male: "Sadachbia" }],
  [/\b(?:calm|gentle|soothing|soft|kind|quiet)\b/i, "Calm", { female: "Vindemiatrix", male: "Charon" }],
  [/\b(?:professional|executive|clear|precise|serious|business)\b/i, "Professional", { female: "Erinome", male: "Alnilam" }],
  [/\b(?:old|wise|mentor|teacher|grand\w+)\b/i, "Mentor", { female: "Gacrux", male: "Sadaltager" }],
];

const paces: readonly [words: RegExp, factor: number][] = [[/\b(?:slow(?:ly|er)?|unhurried)\b/i, 0.87], [/\b(?:fast|quick(?:ly)?|rapid)\b/i, 1.13]];

const nuances: readonly [words: RegExp, part: "baseRate" | "basePitch", factor: number][] = [
  [/\b(?:slower|more slowly)\b/i, "baseRate", 0.87], [/\b(?:faster|quicker|more quickly)\b/i, "baseRate", 1.13],
  [/\b(?:deeper|lower)\b/i, "basePitch", 0.94], [/\bhigher\b/i, "basePitch", 1.06],
];

/** What "a bit slower" changes of the voice that is there; undefined where another one is described. */
export function wantedNuance(description: string, voice: BotVoiceProfile): BotVoiceProfile | undefined {
  const isOther = genderOf(description) !== undefined || inferCharacterVoiceDnaFromDescription(description).archetypeLabel !== undefined;
  const wanted = isOther ? [] : nuances.filter(([words]) => words.test(description));
  if (wanted.length === 0) return undefined;
  return {
    ...Object.fromEntries(wanted.map(([, part, factor]) => [part, (voice[part] ?? 1) * factor])),
    // Gemini goes by its words alone.
    voicePersonaPrompt: [voice.voicePersonaPrompt, description].filter(Boolean).join(", "),
    persistentGeminiVoiceId: voice.persistentGeminiVoiceId,
  };
}

/** "A calm man, not British", "without a German accent" */
const unwanted = /(?<!\w)(?:no|not|without|less|(?:do|does)n['’]?t)\s(?:(?!but\s)[^,.;!?\n]){1,60}/gi;

/** A voice that suits a character, told from the words of its description. Where they leave its gender open, it is the usual one. */
export function inferCharacterVoiceDnaFromDescription(description: string, usualGender = "Female"): BotVoiceProfile & { archetypeLabel: string | undefined } {
  const wanted = description.replace(unwanted, " ");
  // Of "a no-nonsense, not too old man" little is left.
  const gender = (genderOf(wanted) ?? genderOf(description) ?? usualGender) === "Male" ? "male" : "female";
  const isMonstrous = isMonstrousCharacter(wanted);
  const [, mannerLabel, manner = {}] = manners.find(([words]) => words.test(wanted)) ?? [];
  const [, toneLabel, voices = { female: "Aoede", male: "Orus" }] = tones.find(([words]) => words.test(wanted)) ?? [];
  const { geminiVoiceName, kokoroVoiceId, basePitch, baseRate } = resolveVoicePersona(isMonstrous ? { female: "Kore", male: "Algenib" }[gender] : voices[gender]);
  const [, pace = 1] = paces.find(([words]) => words.test(wanted)) ?? [];
  return {
    ...newVoice,
    geminiVoiceName, kokoroVoiceId, basePitch, baseRate: baseRate * pace,
    ...(isMonstrous && { basePitch: gender === "female" ? 0.9 : 0.85, baseRate: 0.94, eqWarmthDb: 3.5, smileFormantBoostDb: 1.8 }),
    // Else it would keep the manner of the voice that it had before.
    accent: isMonstrous ? "ogre_brute" : "american_standard", speechImpediments: [],
    ...manner,
    voicePersonaPrompt: description,
    archetypeLabel: mannerLabel ?? (isMonstrous ? "Ogre" : toneLabel),
  };
}
