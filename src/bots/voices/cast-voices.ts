/*
 * Gives a voice to each bot that has none of its own and tells the owner what was given.
 * castVoices scores the Gemini personas against the words of each bot's role, then repeatedly
 * takes the best pair of bot and persona that is left. Each choice is added to the voices in use
 * before the next is made, so voices are spread before they repeat. A local voice is picked along
 * with the Gemini one, and a shade tells apart those who must share. Nothing is stored here: the
 * caller writes the voices into the records.
 */
import { wordsIn } from "#common/text/words-in.ts";
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { kokoroVoiceOptions, speakingVoiceOf } from "#voice/catalogue/kokoro-voices.ts";
import { geminiVoicePersonaTable, resolveVoicePersona } from "#voice/catalogue/voice-personas.ts";
import { resolveEffectiveTtsEngine } from "#voice/engine/chosen-voice.ts";
import type { TtsEngineId } from "#voice/voice-types.ts";
import { defaultStudioBotId } from "../catalogue/official-bot-catalogue.ts";
import { builtInFacePresets } from "../faces/face-presets.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { genderOf } from "./character-words.ts";
import { hasOwnVoice, isOfThisMachine, newVoice, voiceInUse } from "./voice-profile.ts";

/** How those of a kind speak, in the words that describe the voices. */
const manners: Readonly<Partial<Record<string, string>>> = {
  companion: "warm melodic affectionate companion",
  coding: "crisp confident engineer precise clear analytical specialist",
  network: "grounded analytical composed informative steady",
  business: "executive steady polished articulate assured",
  creative: "expressive radiant elegant storyteller",
  receptionist: "gentle calm soothing thoughtful friendly",
  smarthome: "gentle calm friendly relaxed",
  gaming: "playful upbeat gamer energetic dynamic bold",
  trading: "clever sassy confident charismatic",
  streaming: "lively animated host upbeat expressive",
};

/** Tell those apart who have to share a voice. */
const shades: readonly (BotVoiceProfile & { manner: string })[] = [
  { manner: "" },
  { manner: "a little deeper and slower", baseRate: 0.95, basePitch: 0.94, eqWarmthDb: 5, smileFormantBoostDb: 0.5, eqAirDb: 0.5 },
  { manner: "a little lighter and quicker", baseRate: 1.06, basePitch: 1.08, eqWarmthDb: -2, smileFormantBoostDb: 5.5, eqAirDb: 5.5 },
];

/** The studio's own blends are for its assistant. */
const localVoices = kokoroVoiceOptions.filter(({ id }) => /^[ab][fm]_/.test(id) && speakingVoiceOf(id) === id);

/**
 * What castVoices decides for one bot. The manner is kept beside the voice because the summary
 * names it, while in the profile it is already merged into the prompt.
 */
interface CastVoice {
  bot: BotRecord;
  voice: BotVoiceProfile;
  /** Its shade, where another bot has the same one. */
  manner: string;
}

/** The studio's own assistant speaks as the owner's settings say. */
export function needsVoice(bot: BotRecord): boolean {
  return bot.id !== defaultStudioBotId && !hasOwnVoice(bot);
}

/** What speaks the voices that all bots get. */
export function engineForAll(settings: AppSettings): TtsEngineId {
  // Asks the resolver with a profile that holds just the engine, so the answer depends on the
  // settings and not on one bot's voice.
  return resolveEffectiveTtsEngine({ activeBotVoiceProfile: { engine: chosenEngine(settings) } }, settings);
}

/** Who pays for no voice doesn't begin to with these. */
function chosenEngine({ ttsEngine }: AppSettings): TtsEngineId {
  return isOfThisMachine(ttsEngine) ? "kokoro" : "gemini";
}

/** For each bot that needs a voice, one that suits it and differs from those of all others. The same bots get the same voices again. */
export function castVoices(bots: readonly BotRecord[], settings: AppSettings, style: string): CastVoice[] {
  // Bots that keep their voices count as heard, the assistant included, so that new voices differ
  // from theirs too.
  const heard = bots.filter((bot) => !needsVoice(bot)).map((bot) => voiceInUse(bot, settings));
  const cloudInUse = heard.map(({ geminiVoiceName }) => resolveVoicePersona(geminiVoiceName).geminiVoiceName);
  const localInUse = heard.map(({ kokoroVoiceId = "" }) => speakingVoiceOf(kokoroVoiceId));
  // Holds voice names with their manner appended; a bare name stands for the voice without a
  // shade. Gemini and local names share the set.
  const sounds = new Set([...cloudInUse, ...localInUse]);
  const cast = new Map<BotRecord, CastVoice>();
  // The fits don't change during the casting, so they are worked out once for each bot and
  // persona. How often a voice is used does change, and bestOffer counts that anew in each round.
  const offers = bots.filter(needsVoice).flatMap((bot) => offersFor(roleOf(bot, style)));
  const bestOffer = () => best(offers.filter(({ role }) => !cast.has(role.bot)).map((offer) => (
    { ...offer, uses: countOf(cloudInUse, offer.persona.geminiVoiceName) }
  )));

  // Whom a voice suits best gets it, wherever he stands in the list.
  for (let offer = bestOffer(); offer; offer = bestOffer()) {
    const { role: { bot, wanted }, persona: { geminiVoiceName, gender, stylePrompt, basePitch, baseRate, kokoroVoiceId: standIn } } = offer;
    const kokoroVoiceId = best(localVoices.filter((voice) => voice.gender === gender).map(({ id, name }) => (
      { id, uses: countOf(localInUse, id), fit: sharedWords(name, wanted) + (id === standIn ? 2 : 0) }
    )))?.id ?? standIn;
    // Both names have to be new with this shade, as the owner may change engines later. If Kore is
    // in use without a shade, the next Kore becomes deeper and slower even though its local voice
    // is still free.
    const isNew = (shade: { manner: string }) => !sounds.has(geminiVoiceName + shade.manner) && !sounds.has(kokoroVoiceId + shade.manner);
    // Once all three shades are taken, the voice is given without one, so with very many bots two
    // can sound alike.
    const { manner, ...shade } = shades.find(isNew) ?? { manner: "" };
    // With a style the bot's name keeps the prompts apart, for instance "Deep voices of men —
    // tailored for Ann". An empty badge adds nothing.
    const described = style ? `${style} — tailored for ${bot.name}${bot.badge && ` (${bot.badge})`}` : stylePrompt;
    // The shade comes after the persona's rate and pitch and replaces them; they aren't
    // multiplied. A style that names a gender also sets userForcedGender, so the face's
    // description doesn't turn the voice round again.
    const voice: BotVoiceProfile = {
      ...newVoice, engine: chosenEngine(settings), geminiVoiceName, kokoroVoiceId, basePitch, baseRate, ...shade,
      voicePersonaPrompt: [described, manner].filter(Boolean).join(", "),
      ...(genderOf(style) && { userForcedGender: true }),
      isGivenToAll: true, updatedAt: Date.now(),
    };
    cast.set(bot, { bot, voice, manner });
    cloudInUse.push(geminiVoiceName);
    localInUse.push(kokoroVoiceId);
    sounds.add(geminiVoiceName + manner).add(kokoroVoiceId + manner);
  }
  // Returns the voices in the order of the bots' list and not in that of the casting.
  return bots.flatMap((bot) => cast.get(bot) ?? []);
}

/** For the owner. */
export function tellGivenVoices(given: readonly CastVoice[], settings: AppSettings): string {
  // Names the voice that will really be heard: the Gemini name or the local one, depending on the
  // engine the settings lead to.
  const isStudioHd = engineForAll(settings) === "gemini";
  const names = given.map(({ bot, voice: { geminiVoiceName, kokoroVoiceId }, manner }) => {
    // Cuts the catalogue's name at its first bracket, since the summary sets brackets of its own.
    const localName = kokoroVoiceOptions.find(({ id }) => id === kokoroVoiceId)?.name.replace(/ \(.*/, "");
    return `${bot.name} (${[isStudioHd ? geminiVoiceName : localName, manner].filter(Boolean).join(", ")})`;
  });
  const voices = isStudioHd ? "unique Vyra Studio HD emotional voice models" : "unique voices of this computer";
  return `Created & installed ${voices} for ${names.length} bots: ${names.join(", ")}.`;
}

interface Role {
  bot: BotRecord;
  gender: "Female" | "Male" | undefined;
  wanted: ReadonlySet<string>;
}

/**
 * A style replaces the bot's own words altogether, so all bots then look for the same kind of
 * voice. Without one, category, name, badge and description count.
 */
function roleOf(bot: BotRecord, style: string): Role {
  const { customFacePrompt, customAvatarUrl, facePresetId, category, name, badge, shortDescription } = bot;
  // A portrait of the bot's own hides the preset, whose description would then tell of a face that
  // isn't shown.
  const preset = customAvatarUrl ? undefined : builtInFacePresets.find(({ id }) => id === facePresetId);
  return {
    bot,
    gender: genderOf(style) ?? genderOf(`${customFacePrompt || preset?.defaultSearchPrompt || ""} ${name} ${shortDescription}`),
    wanted: new Set(wordsIn(style || `${manners[category] ?? ""} ${name} ${badge} ${shortDescription}`)),
  };
}

function offersFor(role: Role) {
  // A role without a gender gets offers from the whole table, one with a gender just from its own
  // half.
  return geminiVoicePersonaTable
    .filter(({ gender }) => !role.gender || gender === role.gender)
    .map((persona) => ({ role, persona, fit: sharedWords(persona.stylePrompt, role.wanted) }));
}

/** One that few have, and of these the one that fits best. */
function best<Offer extends { uses: number; fit: number }>(offers: readonly Offer[]): Offer | undefined {
  // Use goes before fit: an unused voice with one shared word beats a used one with five. Equal
  // offers keep their order, which makes the outcome repeatable, and an empty list gives
  // undefined.
  return offers.toSorted((one, other) => one.uses - other.uses || other.fit - one.fit)[0];
}

function sharedWords(text: string, wanted: ReadonlySet<string>): number {
  // Both sides are split by wordsIn, so they are compared in the same form.
  return wordsIn(text).filter((word) => wanted.has(word)).length;
}

function countOf(names: readonly string[], wanted: string): number {
  return names.filter((name) => name === wanted).length;
}
