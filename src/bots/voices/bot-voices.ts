/*
 * Changes the voices of bots: by single fields, from a description, from a recording, or for all
 * bots at once. A change to one bot's sound runs through changeVoice, which starts from the voice
 * now heard, binds the result to the bot's face and writes it into the record. Changes of traits
 * alone, voices for all bots and their removal write the record directly, so they leave the face's
 * voice as it was. core.changeBot comes first in each operation and core.save once at its end.
 * Nothing is kept here between calls; the state lives in the bots' records, the face voices and
 * the saved voices.
 */
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { resolveVoicePersona } from "#voice/catalogue/voice-personas.ts";
import { customFaces, loadCustomFaces } from "../database/face-bundles.ts";
import { castVoices, tellGivenVoices } from "./cast-voices.ts";
import { genderOf, isMaleVoice } from "./character-words.ts";
import { saveVoiceProfileForAvatarFace, computeAvatarFaceVoiceKey, voiceOfFace } from "./face-voices.ts";
import { readSavedVoices, saveVoice } from "./saved-voices.ts";
import { inferCharacterVoiceDnaFromDescription } from "./voice-from-description.ts";
import { getDefaultVoiceProfileForBot, isOfThisMachine, noteChosenEngine, voiceInUse } from "./voice-profile.ts";
import type { BotManager, BotVoiceOperations } from "../manager/bot-manager-types.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import type { FacedBots } from "../manager/platform-studio.ts";

/** Without a host it stands in the page's store, beside all bots. */
const longestInlineClip = 200_000;

export function createBotVoices(core: FacedBots, manager: BotManager): BotVoiceOperations {
  // Fields that are undefined are dropped first: in a change they mean "leave it", and they would
  // otherwise wipe what changedVoice takes from the persona.
  function changeVoice(bot: BotRecord, change: BotVoiceProfile): void {
    const voice = saveVoiceProfileForAvatarFace(computeAvatarFaceVoiceKey(bot), changedVoice(bot, withoutUndefined(change)));
    noteChosenEngine(bot.id, voice);
    // The updater gets the current record and replaces nothing but its voice, so other fields
    // aren't written back from the older copy in bot.
    core.changeBot(bot.id, (current) => ({ ...current, voiceProfile: voice }));
  }

  return {
    async updateBotVoiceProfile(botId, change) {
      const bot = core.find(botId);
      if (!bot) return;
      changeVoice(bot, change);
      await core.save();
    },

    async forgetBotVoice(botId) {
      core.changeBot(botId, withoutVoice);
      await core.save();
    },

    // These voices don't go through changeVoice. That would clear isGivenToAll, by which they are
    // found when they are taken back, and would bind them to the faces.
    async autoCreateAndInstallVoicesForAllBots(style = "") {
      const settings = loadSettings();
      const given = castVoices(core.getState().bots, settings, style.trim());
      if (given.length === 0) return "All your bots have voices of their own.";
      for (const { bot, voice } of given) {
        noteChosenEngine(bot.id, voice);
        // The traits are the bot's own and stay, even where it has none, whatever the given voice
        // brings along.
        core.changeBot(bot.id, (current) => ({ ...current, voiceProfile: { ...voice, traits: current.voiceProfile?.traits } }));
      }
      await core.save();
      return tellGivenVoices(given, settings);
    },

    async takeBackVoicesForAllBots() {
      for (const { id, voiceProfile } of core.getState().bots) {
        // Skips voices that the owner has chosen or changed since, because changedVoice clears
        // this mark.
        if (!voiceProfile?.isGivenToAll) continue;
        noteChosenEngine(id, {});
        core.changeBot(id, withoutVoice);
      }
      await core.save();
    },

    // Parts the change in two: the six named fields are traits, and whatever is left, such as
    // femininity, speed or accent, belongs to the sound.
    async updateBotTraitsAndMood(botId, change) {
      const bot = core.find(botId);
      if (!bot) return;
      const { flirtiness, sass, energy, empathy, humor, defaultMood, ...voice } = withoutUndefined(change);
      const traits = { ...bot.voiceProfile?.traits, ...withoutUndefined({ flirtiness, sass, energy, empathy, humor, defaultMood }) };
      // One sound field is enough to make the voice the bot's own. The traits go along in the same
      // change, where they override the stored ones.
      if (Object.keys(voice).length > 0) return manager.updateBotVoiceProfile(botId, { ...voice, traits });
      // Traits alone leave engine, voice and the isGivenToAll mark as they are, so a bot that
      // follows the settings goes on doing so.
      core.changeBot(botId, (current) => ({ ...current, voiceProfile: { ...current.voiceProfile, traits } }));
      await core.save();
    },

    // Builds one change out of three sources, the later ones winning: what the description
    // implies, the persona of a named voice, and the fields the caller passed.
    async createAndInstallVoiceForBot(botId, description = "", voice = {}) {
      const bot = core.find(botId);
      if (!bot) return { ok: false, voiceProfile: {} };
      const character = description.trim();
      const inUse = voiceInUse(bot, loadSettings());
      // Where the text names no gender, the voice in use decides. "A calm voice" thus stays a
      // man's for a bot that speaks as Orus.
      const usualGender = isMaleVoice(inUse.geminiVoiceName, inUse.kokoroVoiceId) ? "Male" : "Female";
      const { archetypeLabel, ...described } = inferCharacterVoiceDnaFromDescription(character, usualGender);
      // "Calmer, please" asks for no other voice.
      const isOther = archetypeLabel !== undefined || genderOf(character) !== undefined;
      // With "A calm woman" and Puck, the description's local voice, pitch and rate are first set
      // to undefined. changeVoice drops those, and changedVoice fills in Puck's. A pitch passed by
      // the caller comes later and stays.
      changeVoice(bot, {
        ...(isOther && described),
        ...(voice.geminiVoiceName && leftToPersona),
        ...withoutUndefined(voice),
        engine: voice.engine ?? engineFor(voice, inUse),
        ...(character && { voicePersonaPrompt: character, userForcedGender: namesVoice(voice) }),
      });
      // Read back from the record, so that what is saved and returned is the voice as it will be
      // heard.
      const voiceProfile = getDefaultVoiceProfileForBot(core.find(botId) ?? bot);
      // Whoever hears of the bot's new voice looks for its name among these.
      saveVoice(character, voiceProfile);
      await core.save();
      return { ok: true, voiceProfile };
    },

    async importOrCloneVoiceForBot(botId, { fileName, dataUrl, emotionTag = "", cloneWithElevenLabs = false }) {
      // The target's own id and name are used from here on, not the botId that was passed.
      const bot = manager.resolveTargetBot(botId);
      const tag = emotionTag.trim().toLowerCase() || "default";
      const keep = getShellBridge()?.importOrCloneBotVoice;
      if (!dataUrl) return { ok: false, message: "No audio file selected." };
      if (!keep && dataUrl.length > longestInlineClip) return { ok: false, message: "Without the studio's host, only clips of a few seconds can be kept." };
      // A host that rejects counts like one that refuses: null leads to the failure message below,
      // before anything is changed. Without a host nothing is called and kept stays undefined.
      const kept = await keep?.({
        botId: bot.id, botName: bot.name, fileName, dataUrl, emotionTag: tag, cloneWithElevenLabs, elevenlabsKey: loadSettings().elevenlabsApiKey ?? "",
      }).catch(() => null);
      if (keep && !kept?.ok) return { ok: false, message: kept?.error || "Failed to import voice audio model." };

      const { mediaUrl, clonedElevenLabsVoiceId: clonedVoiceId, cloneMessage } = kept?.ok ? kept : { mediaUrl: dataUrl };
      // Read after the wait, so a clip that was added while the host was busy isn't lost when the
      // moods are merged.
      const { referenceAudioUrl, emotionalAudioClips } = core.find(bot.id)?.voiceProfile ?? {};
      // A clip for a mood leaves an existing reference alone while there is a host. It becomes the
      // reference if it is the default one, if none exists yet, or if the page itself keeps it.
      await manager.updateBotVoiceProfile(bot.id, {
        ...(clonedVoiceId && { engine: "elevenlabs", elevenlabsVoiceId: clonedVoiceId }),
        referenceAudioUrl: tag === "default" || !keep || !referenceAudioUrl ? mediaUrl : referenceAudioUrl,
        referenceAudioName: fileName || `Custom Voice (${tag})`,
        emotionalAudioClips: { ...emotionalAudioClips, [tag]: mediaUrl },
      });
      const news = keep ? `Imported "${fileName || tag}" audio model for ${bot.name}!` : `Imported custom "${tag}" voice model for ${bot.name}!`;
      return { ok: true, mediaUrl, ...(clonedVoiceId && { clonedVoiceId }), message: cloneMessage || news };
    },

    async getVoiceProfileForAvatarFace(bot, preset, portrait, characterPrompt = "") {
      const bound = voiceOfFace(computeAvatarFaceVoiceKey(bot, portrait, preset));
      const { archetypeLabel, ...described } = inferCharacterVoiceDnaFromDescription(characterPrompt);
      // The voice bound to the face comes first, then one for the described character if the text
      // holds an archetype, and last the bot's own.
      const voiceProfile = bound ?? (archetypeLabel ? described : bot.voiceProfile);
      const voice = getDefaultVoiceProfileForBot({ ...bot, voiceProfile });
      // The face was heard so, whatever the owner has chosen for another one since.
      return isOfThisMachine(bound?.engine) ? { ...voice, engine: bound.engine } : voice;
    },

    async getSavedCustomVoices() {
      // The faces must be loaded before their prompts are read below, or the list would be built
      // without those of the library.
      await loadCustomFaces();
      const ofLibrary = customFaces.getState().library.map(({ prompt = "" }) => prompt);
      return readSavedVoices([...ofLibrary, ...core.getState().bots.map(({ customFacePrompt = "" }) => customFacePrompt)]);
    },
  };
}

/**
 * The traits stay because they tell of the bot's manner and not of its sound.
 */
function withoutVoice(bot: BotRecord): BotRecord {
  return { ...bot, voiceProfile: { traits: bot.voiceProfile?.traits } };
}

/**
 * Present but undefined, so that spreading them covers what the description chose. Leaving them
 * out would keep the description's local voice beside another Gemini name.
 */
const leftToPersona = { kokoroVoiceId: undefined, basePitch: undefined, baseRate: undefined };

/** A recorded voice would go on speaking whatever is described. */
function engineFor({ elevenlabsVoiceId }: BotVoiceProfile, inUse: BotVoiceProfile): string {
  // An id that comes with the change is a voice to speak with. Without one, a bot that spoke with
  // ElevenLabs until now goes to Gemini.
  if (elevenlabsVoiceId) return "elevenlabs";
  return inUse.engine === "kokoro" ? "kokoro" : "gemini";
}

function namesVoice({ geminiVoiceName, kokoroVoiceId }: BotVoiceProfile): boolean {
  return Boolean(geminiVoiceName || kokoroVoiceId);
}

/** Another voice doesn't go on like the goblin that the last one was described as. What the owner has chosen besides stays. */
function withoutCharacter({ voicePersonaPrompt = "", accent, speechImpediments = [] }: BotVoiceProfile): BotVoiceProfile {
  // Infers the character again from the old prompt, since the profile doesn't record which of its
  // fields came from there. Equal values count as the character's, others as the owner's.
  const character = inferCharacterVoiceDnaFromDescription(voicePersonaPrompt);
  return {
    ...(accent === character.accent && { accent: undefined }),
    speechImpediments: speechImpediments.filter((impediment) => !character.speechImpediments?.includes(impediment)),
  };
}

/**
 * The order of the spreads is the rule: the voice now heard, the persona of a newly named voice,
 * then the change itself. Leda alone brings af_bella and 0.96; Aoede with a pitch of 60 loses the
 * old speed but keeps that pitch.
 */
function changedVoice(bot: BotRecord, change: BotVoiceProfile): BotVoiceProfile {
  const { geminiVoiceName } = change;
  const { stylePrompt: voicePersonaPrompt, kokoroVoiceId, basePitch, baseRate } = resolveVoicePersona(geminiVoiceName);
  const before = voiceInUse(bot, loadSettings());
  // The traits are taken from the record and not from voiceInUse, so that values filled in for
  // hearing don't get stored as chosen ones.
  const voice = {
    ...before,
    ...(geminiVoiceName && { voicePersonaPrompt, kokoroVoiceId, basePitch, baseRate, speed: undefined, pitch: undefined, ...withoutCharacter(before) }),
    // Who names a voice means it.
    userForcedGender: namesVoice(change) || before.userForcedGender,
    traits: bot.voiceProfile?.traits,
    ...change,
  };
  // Gemini has made its own one after this description.
  const isSame = voice.geminiVoiceName === before.geminiVoiceName && voice.voicePersonaPrompt === before.voicePersonaPrompt;
  // An id that comes with the change is kept either way. An older one stays just while both name
  // and prompt are the same.
  const persistentGeminiVoiceId = isSame ? voice.persistentGeminiVoiceId : change.persistentGeminiVoiceId;
  // Whatever is changed here is the bot's own from now on, so taking back the voices for all must
  // pass it by.
  return { ...voice, persistentGeminiVoiceId, isGivenToAll: undefined };
}
