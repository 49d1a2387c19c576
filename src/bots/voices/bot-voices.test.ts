// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { BotVoiceClip } from "#common/operations/bot-operations.ts";
import { pause } from "#common/pause.ts";
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { createBotManager } from "../manager/bot-manager.ts";
import type { BotManager } from "../manager/bot-manager-types.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { describeTraits, traitsOf } from "../manager/personality-traits.ts";
import { getDefaultVoiceProfileForBot, hasOwnVoice } from "./voice-profile.ts";

/**
 * The tests share this manager and the two bots. beforeEach makes them anew, and a test may put
 * another manager in place, as the one for all bots does after its restart.
 */
let manager: BotManager;
let ann: BotRecord;
let bea: BotRecord;
/**
 * What stops the opened managers and subscriptions. A test that opens or subscribes to something
 * adds its end here, so that nothing goes on listening in the next test.
 */
const ends: (() => void)[] = [];

/**
 * A second manager over the same localStorage stands for a restart or another window: it knows
 * only what the first one has stored.
 */
function openWindow(): BotManager {
  const opened = createBotManager();
  ends.push(opened.start());
  return opened;
}
/**
 * Looks the bot up again by its id, since ann and bea are records from before the test's changes.
 * The default manager is read at each call, so a replaced one counts at once.
 */
const voiceOf = ({ id }: BotRecord, of = manager) => getDefaultVoiceProfileForBot(of.resolveTargetBot(id));
/**
 * Resolves a voice for a copy of Ann and stores nothing, so one test can try several profiles
 * without their affecting each other.
 */
const withVoice = (voiceProfile: BotVoiceProfile, customFacePrompt?: string) => getDefaultVoiceProfileForBot({ ...ann, voiceProfile, customFacePrompt });

// Bea is made last, which leaves her the active bot. The restart test relies on it when it checks
// that work on Ann's voice doesn't switch bots.
beforeEach(async () => {
  localStorage.clear();
  // A browser tells only other windows of a change to the store. Sent by hand with a null key, as
  // after clear(), the event lets modules that outlive a test drop what they hold in memory.
  dispatchEvent(new StorageEvent("storage", { key: null }));
  await pause(0);
  manager = openWindow();
  ann = await manager.programOrUpgradeBot({ name: "Ann" });
  bea = await manager.programOrUpgradeBot({ name: "Bea" });
});
afterEach(() => {
  setShellBridge(null);
  // splice(0) empties the list while it hands over its contents, so no end is called a second time
  // after a later test.
  for (const end of ends.splice(0)) end();
});

it("keeps a bot's voice over a restart, and leaves every other one as it was", async () => {
  // Just the Gemini name is given. The local voice af_bella, the pitch 0.96 and the persona's
  // words expected below are filled in by changedVoice from the catalogue.
  await manager.updateBotVoiceProfile(bea.id, { geminiVoiceName: "Leda" });
  await manager.createAndInstallVoiceForBot(ann.id, "A gruff old dwarf, king under the mountain", { engine: "kokoro" });
  const [annsVoice, beasVoice] = [voiceOf(ann), voiceOf(bea)];
  expect(annsVoice).toMatchObject({ engine: "kokoro", accent: "mountain_dwarf", kokoroVoiceId: expect.stringMatching(/^[ab]m_/) });
  expect(beasVoice).toMatchObject({ engine: "gemini", kokoroVoiceId: "af_bella", basePitch: 0.96, voicePersonaPrompt: expect.stringMatching(/^Sultry/) });
  expect(manager.getActiveBot()?.id).toBe(bea.id);

  const restarted = openWindow();
  // Compares whole voices, not single fields, so a field that lives in memory alone and isn't
  // stored would show here.
  expect([voiceOf(ann, restarted), voiceOf(bea, restarted)]).toEqual([annsVoice, beasVoice]);
});

describe("a change", () => {
  it("begins with the voice that is heard", async () => {
    await updateSettings((settings) => ({ ...settings, ttsEngine: "kokoro", kokoroVoice: "am_onyx", voiceRate: 1.2 }));
    // Sass is a trait and no part of the sound, so it is stored without giving Ann a voice of her
    // own. She goes on following the settings.
    await manager.updateBotTraitsAndMood(ann.id, { sass: 10 });
    expect(hasOwnVoice(manager.resolveTargetBot(ann.id))).toBe(false);
    // Femininity belongs to the sound. It makes the voice her own, and the copy starts from what
    // the settings let her speak with, am_onyx, instead of a default voice.
    await manager.updateBotTraitsAndMood(ann.id, { femininity: 90 });
    // The rate of 1.2 is the owner's setting for all speech. It must not be copied into the bot's
    // baseRate, which stays 1. Sass is still there from the change before.
    expect(voiceOf(ann)).toMatchObject({ engine: "kokoro", kokoroVoiceId: "am_onyx", baseRate: 1, femininity: 90, traits: { sass: 10, humor: 75 } });
  });

  it("of a described voice ends the manner of the one before", async () => {
    await manager.createAndInstallVoiceForBot(ann.id, "A vampire from the goblin caves");
    // The name outweighs the description: the local voice has to be Puck's am_puck, not the one
    // that suits a calm woman. Accent and impediments follow the new description, so the goblin's
    // are gone.
    await manager.createAndInstallVoiceForBot(ann.id, "A calm woman", { geminiVoiceName: "Puck" });
    expect(voiceOf(ann)).toMatchObject({ geminiVoiceName: "Puck", kokoroVoiceId: "am_puck", accent: "american_standard", speechImpediments: [] });
  });

  it("of pace or pitch alone leaves the rest of the voice, and so do words that describe nobody", async () => {
    await manager.createAndInstallVoiceForBot(ann.id, "A calm man from Scotland");
    // The time of the last change is no part of how the voice sounds, so it is left out of the
    // comparison.
    const { updatedAt: _, ...before } = voiceOf(ann);
    await manager.updateBotTraitsAndMood(ann.id, { speed: 40 });
    expect(voiceOf(ann)).toMatchObject({ ...before, speed: 40 });
    // These words name neither a character nor a gender. They become the new prompt, while name,
    // accent and the speed of 40 stay.
    await manager.createAndInstallVoiceForBot(ann.id, "Not so loud, please");
    expect(voiceOf(ann)).toMatchObject({ ...before, speed: 40, voicePersonaPrompt: "Not so loud, please", userForcedGender: false });
    // Here a woman is described, so another voice comes in and takes the old speed of 40 away. The
    // pitch of 60 stays because it was passed in the same call and is applied after that reset.
    await manager.createAndInstallVoiceForBot(ann.id, "A woman", { pitch: 60 });
    expect(voiceOf(ann)).toMatchObject({ geminiVoiceName: "Aoede", pitch: 60 });
    expect(voiceOf(ann).speed).toBeUndefined();
  });

  it("doesn't go on like the character that another one was described as, but as the owner wants it to", async () => {
    await manager.createAndInstallVoiceForBot(ann.id, "A sneaky old goblin");
    // The prompt still says goblin at this moment. withoutCharacter infers the goblin's accent
    // from it once more, finds it equal to the stored one and drops it.
    await manager.updateBotVoiceProfile(ann.id, { geminiVoiceName: "Aoede" });
    expect(voiceOf(ann).accent).toBeUndefined();
    // The prompt is now Aoede's own, from which neither this accent nor the stutter follows. Both
    // therefore count as the owner's choice and outlast the next change of voice.
    await manager.updateBotTraitsAndMood(ann.id, { accent: "irish_lilt", speechImpediments: ["stutter"] });
    await manager.updateBotVoiceProfile(ann.id, { geminiVoiceName: "Kore" });
    expect(voiceOf(ann)).toMatchObject({ accent: "irish_lilt", speechImpediments: ["stutter"] });
  });

  it("comes back with the face", async () => {
    await manager.updateBotVoiceProfile(ann.id, { geminiVoiceName: "Kore" });
    const portrait = "data:image/png;base64,AAAA";
    // The key holds the bot's id beside the preset, so two bots with the same face don't share a
    // voice.
    expect(await manager.getVoiceProfileForAvatarFace(ann)).toMatchObject({ geminiVoiceName: "Kore", boundFaceId: `face_preset_${ann.id}_${ann.facePresetId}` });
    // No voice is bound to this portrait yet, so the description decides: a playful boy gets Puck
    // although Ann herself speaks as Kore.
    expect(await manager.getVoiceProfileForAvatarFace(ann, "anime", portrait, "A playful boy")).toMatchObject({ geminiVoiceName: "Puck" });
    // With neither a bound voice nor a description, the bot's own profile is left, and for Bea
    // that resolves to Aoede.
    expect(await manager.getVoiceProfileForAvatarFace(bea, " Anime ")).toMatchObject({ geminiVoiceName: "Aoede" });
  });
});

it("plays only engines that can speak, and that the owner has chosen", async () => {
  // Without a voice id ElevenLabs has nothing to speak with, so the engine falls back to Gemini.
  // The next line adds an id, and the choice holds.
  expect(withVoice({ engine: "elevenlabs" }).engine).toBe("gemini");
  expect(withVoice({ engine: "elevenlabs", elevenlabsVoiceId: "a" }).engine).toBe("elevenlabs");
  // A bare profile that names the local engine isn't enough. It counts once the mark of the
  // owner's choice, set on the next line, is in the store.
  expect(withVoice({ engine: "kokoro" }).engine).toBe("gemini");
  localStorage.setItem(`daravor_explicit_voice_menu_choice_${ann.id}`, "1");
  expect(withVoice({ engine: "kokoro" })).toMatchObject({ engine: "kokoro", geminiVoiceName: "Aoede", eqAirDb: 3.2 });
  // Unlike the bare profile above, this one is saved through the manager. It has to carry the
  // choice by itself, since the mark is removed before it is read.
  await manager.updateBotVoiceProfile(bea.id, { engine: "kokoro" });
  // Another browser of his gets the bot without the rest of this one's store.
  localStorage.removeItem(`daravor_explicit_voice_menu_choice_${bea.id}`);
  expect(voiceOf(bea).engine).toBe("kokoro");
});

// Each row holds the description of the face, the stored voice and what is heard. A male voice
// gives way to a queen even if its name is written in another case, as with BM_george. It stays
// where userForcedGender is set or no gender is described, and Achernar, which suits her already,
// stays too.
it.each<[string, BotVoiceProfile, BotVoiceProfile]>([
  ["A warrior queen", { geminiVoiceName: "puck" }, { geminiVoiceName: "Aoede", kokoroVoiceId: "af_heart", eqAirDb: 3 }],
  ["A troll queen", { kokoroVoiceId: "BM_george" }, { geminiVoiceName: "Kore", kokoroVoiceId: "af_kore", basePitch: 0.9, baseRate: 0.94 }],
  ["A queen", { geminiVoiceName: "Puck", userForcedGender: true }, { geminiVoiceName: "Puck" }],
  ["A queen", { geminiVoiceName: "Achernar" }, { geminiVoiceName: "Achernar" }],
  ["A theatre critic", { geminiVoiceName: "Puck" }, { geminiVoiceName: "Puck" }],
])("gives %s with %j a voice that suits her", (description, voice, expected) => {
  // The description is passed as the face's prompt, so the voice is corrected when it is read and
  // the stored profile stays as it was.
  expect(withVoice(voice, description)).toMatchObject(expected);
});

// An accent is found by the people or by the country, and not where the text denies it: "without a
// German accent" ends at american_standard, just like a text that names no place.
it.each([["A calm old teacher from Scotland", "scottish_highland"], ["A Russian spy", "russian_slavic"], ["My aunt in Germany", "german_precision"], ["A calm teacher", "american_standard"], ["A calm man without a German accent", "american_standard"]])(
  "lets %s speak like it", async (description, accent) => {
    await manager.createAndInstallVoiceForBot(ann.id, description);
    expect(voiceOf(ann).accent).toBe(accent);
  });

it("stays the man's voice that it is, where a description leaves that open", async () => {
  // The order counts, as each description starts from the voice before it. Orus makes the usual
  // gender male. "Calmer and kinder" describes nobody and keeps him, while "A calm voice" picks
  // another one, and the male Charon at that.
  for (const [description, name] of [["A not too old man", "Orus"], ["Calmer and kinder", "Orus"], ["A calm voice", "Charon"]] as const) {
    await manager.createAndInstallVoiceForBot(ann.id, description);
    expect(voiceOf(ann).geminiVoiceName).toBe(name);
  }
});

it("lists the owner's own voices, newest first, and forgets none for a face", async () => {
  // The part from the dash on tells of the picture's style. It must not get into the title or the
  // id.
  await manager.createAndInstallVoiceForBot(ann.id, "Warrior queen — Style: anime");
  // This description has exactly 30 characters, one too many for a title: 28 of them stay and the
  // ellipsis follows.
  await manager.createAndInstallVoiceForBot(ann.id, "A voice that needs thirty lett");
  // These two are ids of faces, not descriptions. Their voices are given to Ann but don't turn up
  // in the list.
  for (const face of ["anime", "gamer_valkyrie"]) await manager.createAndInstallVoiceForBot(ann.id, face);
  expect((await manager.getSavedCustomVoices()).map(({ id, title }) => [id, title])).toEqual([
    ["custom_voice_a_voice_that_needs_thirty_lett", "A voice that needs thirty le…"], ["custom_voice_warrior_queen", "Warrior queen"],
  ]);
  // The three share a long beginning. London and "london." count as the same voice, so the later
  // one replaces the earlier and moves to the front, while Texas keeps an id of its own.
  for (const end of ["Texas", "London", "london."]) await manager.createAndInstallVoiceForBot(ann.id, `A warm and friendly receptionist from ${end}`);
  const receptionists = (await manager.getSavedCustomVoices()).slice(0, 2);
  expect(receptionists.map(({ description }) => description.slice(-7))).toEqual(["london.", "m Texas"]);
  expect(new Set(receptionists.map(({ id }) => id)).size).toBe(2);
  // Four voices are in the list already. With 40 more the oldest four drop out of it, and Voice 0
  // becomes the last.
  for (let count = 0; count < 40; count++) await manager.createAndInstallVoiceForBot(ann.id, `Voice ${count}`);
  const saved = await manager.getSavedCustomVoices();
  expect([saved.length, saved[0]?.title, saved.at(-1)?.title]).toEqual([40, "Voice 39", "Voice 0"]);
});

it("keeps the voices of earlier versions, which stood in one record", async () => {
  localStorage["daravor_saved_custom_voices_v1"] = JSON.stringify([{ id: "custom_voice_butler", title: "A butler", description: "A butler", voiceProfile: {}, createdAt: 1 }]);
  // The record is written past the module that reads it, so the event has to tell that module to
  // read again.
  dispatchEvent(new StorageEvent("storage", { key: "daravor_saved_custom_voices_v1" }));
  await manager.createAndInstallVoiceForBot(ann.id, "A calm maid");
  // Old and new voices come as one list in order of time. The butler, made at 1, stands behind the
  // maid.
  expect((await manager.getSavedCustomVoices()).map(({ title }) => title)).toEqual(["A calm maid", "A butler"]);
});

it("has saved a new voice when it tells of the bot that got it", async () => {
  const saved: string[] = [];
  // Notes which keys the store holds at each notification. void drops the number that push
  // returns, so the callback returns nothing.
  ends.push(manager.subscribe(() => void saved.push(Object.keys(localStorage).join())));
  await manager.createAndInstallVoiceForBot(ann.id, "A gruff old dwarf");
  // The first notification is the one that matters: the voice has to be stored by then, since a
  // listener may look up its name right away.
  expect(saved[0]).toContain("daravor_own_voices_v1/custom_voice_a_gruff_old_dwarf");
});

it("gives a voice that was made for one bot to another without its character and recordings", async () => {
  await manager.updateBotTraitsAndMood(ann.id, { sass: 10 });
  // The clip is a recording for Ann alone. It is added before the new voice is made, so it would
  // be copied along if the saved voice were simply her whole profile.
  await manager.updateBotVoiceProfile(ann.id, { emotionalAudioClips: { happy: "/botvoice_ann" } });
  await manager.createAndInstallVoiceForBot(ann.id, "A gruff old dwarf");
  const [dwarf] = await manager.getSavedCustomVoices();
  // If nothing had been saved, the empty profile would leave Bea without the accent, and the next
  // line would fail.
  await manager.updateBotVoiceProfile(bea.id, dwarf?.voiceProfile ?? {});
  expect(voiceOf(bea).accent).toBe("mountain_dwarf");
  expect(voiceOf(bea).traits?.sass).not.toBe(10);
  expect(voiceOf(bea).emotionalAudioClips).toBeUndefined();
});

describe("voices for all bots", () => {
  const voicesOfAll = () => manager.getState().bots.map(({ id }) => voiceOf(manager.resolveTargetBot(id)));

  it.each(["gemini", "kokoro"])("differ with the engine %s, leave the owner's own alone, and go together", async (ttsEngine) => {
    await updateSettings((settings) => ({ ...settings, ttsEngine }));
    await manager.updateBotVoiceProfile(bea.id, { geminiVoiceName: "Leda" });
    await manager.updateBotTraitsAndMood(ann.id, { sass: 10 });
    const before = voicesOfAll();
    // Taken before the voices are given out, to show later that Bea's own voice and the list of
    // saved ones haven't been touched.
    const [beas, saved] = [voiceOf(bea), await manager.getSavedCustomVoices()];
    const summary = await manager.autoCreateAndInstallVoicesForAllBots();
    expect(summary).toMatch(/^Created & installed unique .* for 16 bots: Ann \(\w+\), /);
    expect(summary).not.toContain("Bea");
    expect(voiceOf(bea)).toEqual(beas);
    // This holds all bots, Bea and the studio's assistant among them, so the new voices are also
    // compared with those that were in use before.
    const given = voicesOfAll();
    // Without his key, or with a new one, the other engine speaks.
    expect(new Set(given.map(({ geminiVoiceName, voicePersonaPrompt }) => `${geminiVoiceName} ${voicePersonaPrompt}`)).size).toBe(given.length);
    // Bots that share a local voice are told apart by its shade, and each shade has its own
    // eqAirDb, for instance 0.5 for the deeper one and 5.5 for the lighter one.
    expect(new Set(given.map(({ kokoroVoiceId, eqAirDb }) => `${kokoroVoiceId} ${eqAirDb}`)).size).toBe(given.length);
    expect(voiceOf(ann)).toMatchObject({ engine: ttsEngine, traits: { sass: 10 } });
    expect(await manager.getSavedCustomVoices()).toEqual(saved);
    // By now each bot that needed a voice has one, so a style finds nobody to give another to and
    // replaces nothing.
    expect(await manager.autoCreateAndInstallVoicesForAllBots("Loud")).toMatch(/^All your bots have voices/);

    // A fresh manager takes the voices back, so the mark that they were given to all must have
    // been stored. Another one then shows that their removal was stored as well.
    await openWindow().takeBackVoicesForAllBots();
    manager = openWindow();
    expect(voicesOfAll()).toEqual(before);
  });

  it("follow the owner's style, and stay where he has changed them", async () => {
    await manager.autoCreateAndInstallVoicesForAllBots("Deep voices of men");
    for (const bot of [ann, bea]) expect(voiceOf(bot)).toMatchObject({ voicePersonaPrompt: expect.stringContaining("Deep voices of men"), kokoroVoiceId: expect.stringMatching(/^[ab]m_/) });
    // A change by the owner makes the given voice Ann's own. Taking back passes her by and strips
    // Bea, whose voice nobody has touched.
    await manager.updateBotTraitsAndMood(ann.id, { accent: "irish_lilt" });
    const { geminiVoiceName } = voiceOf(ann);
    await manager.takeBackVoicesForAllBots();
    expect(voiceOf(ann)).toMatchObject({ geminiVoiceName, accent: "irish_lilt" });
    expect(hasOwnVoice(manager.resolveTargetBot(bea.id))).toBe(false);
  });
});

it("lets a voice that Gemini has made go with its description, but not with a change of manner", async () => {
  const lasting = () => voiceOf(ann).persistentGeminiVoiceId;
  const make = () => manager.createAndInstallVoiceForBot(ann.id, "A gruff old baker", { persistentGeminiVoiceId: "voice_1" });
  for (const change of [{ geminiVoiceName: "Kore" }, { voicePersonaPrompt: "A queen" }]) {
    // Each round ends with the lasting voice gone, so the next one has to make it again.
    await make();
    await manager.updateBotTraitsAndMood(ann.id, { femininity: 20 });
    // No lasting id is passed this time. Name and description come out the same as before, and
    // that is what keeps voice_1.
    await manager.createAndInstallVoiceForBot(ann.id, "A gruff old baker");
    expect(lasting()).toBe("voice_1");
    // One round changes the name and the other the words. Either is enough to part the bot from
    // the voice that was made for it.
    await manager.updateBotVoiceProfile(ann.id, change);
    expect(lasting()).toBeUndefined();
  }
});

describe("a recording", () => {
  const clip = { fileName: "ann.wav", dataUrl: "data:audio/wav;base64,AAAA" };

  it("is kept by the host for its mood, and speaks once its voice is copied", async () => {
    const asked: BotVoiceClip[] = [];
    setShellBridge({
      importOrCloneBotVoice: async (request: BotVoiceClip) => {
        asked.push(request);
        return { ok: true, mediaUrl: `/botvoice_${request.emotionTag}`, ...(request.cloneWithElevenLabs && { clonedElevenLabsVoiceId: "copy" }) };
      },
    } as Partial<ShellBridge> as ShellBridge);
    expect(await manager.importOrCloneVoiceForBot(ann.id, clip)).toEqual({ ok: true, mediaUrl: "/botvoice_default", message: 'Imported "ann.wav" audio model for Ann!' });
    // A recording alone leaves the engine as the settings have it. It turns to ElevenLabs below,
    // when the host returns the id of a copy.
    const { ttsEngine } = loadSettings();
    expect(voiceOf(ann)).toMatchObject({ engine: ttsEngine, referenceAudioUrl: "/botvoice_default" });
    expect(await manager.importOrCloneVoiceForBot(ann.id, { ...clip, emotionTag: " Happy ", cloneWithElevenLabs: true })).toMatchObject({ clonedVoiceId: "copy" });
    expect(voiceOf(ann)).toMatchObject({
      engine: "elevenlabs", elevenlabsVoiceId: "copy", referenceAudioUrl: "/botvoice_default",
      emotionalAudioClips: { default: "/botvoice_default", happy: "/botvoice_happy" },
    });
    expect(asked.map(({ botId, botName }) => [botId, botName])).toEqual([[ann.id, "Ann"], [ann.id, "Ann"]]);
    expect(hasOwnVoice(manager.resolveTargetBot(bea.id))).toBe(false);
  });

  it("stays in the page without a host, where it is short", async () => {
    // Without a host the clip's own data serves as its address. It becomes the reference as well,
    // even though it was made for one mood.
    expect(await manager.importOrCloneVoiceForBot(ann.id, { ...clip, emotionTag: "happy" })).toMatchObject({ ok: true });
    expect(voiceOf(ann)).toMatchObject({ referenceAudioUrl: clip.dataUrl, emotionalAudioClips: { happy: clip.dataUrl } });
    // 300,000 characters are over the limit of 200,000 for the page's store, so the clip is
    // refused.
    expect(await manager.importOrCloneVoiceForBot(bea.id, { ...clip, dataUrl: "a".repeat(300_000) })).toMatchObject({ ok: false });
  });

  it("that the host can't keep changes nothing", async () => {
    // The host fails by rejecting, not by answering that it isn't ok. That must end in the same
    // plain refusal and not in an exception.
    setShellBridge({ importOrCloneBotVoice: vi.fn().mockRejectedValue(new Error("gone")) } as Partial<ShellBridge> as ShellBridge);
    expect(await manager.importOrCloneVoiceForBot(ann.id, clip)).toEqual({ ok: false, message: "Failed to import voice audio model." });
    expect(hasOwnVoice(manager.resolveTargetBot(ann.id))).toBe(false);
  });
});

it("tells a model of the manner that was chosen, and of no other", async () => {
  const told = () => describeTraits(manager.resolveTargetBot(ann.id));
  await manager.createAndInstallVoiceForBot(ann.id, "A calm man");
  await manager.updateBotFacePreset(ann.id, "coder_matrix", "", "A calm old plumber");
  // A description shapes voice and face but sets no traits, so there is nothing to tell the model
  // yet.
  expect(told()).toBe("");
  await manager.updateBotTraitsAndMood(ann.id, { defaultMood: "calm" });
  expect(told()).toBe("Your usual mood: calm.");
  // Bea's usual values take the place of the calm mood, and sass is the one that departs from
  // them. Values that are merely usual aren't told.
  await manager.updateBotTraitsAndMood(ann.id, { ...traitsOf(bea), sass: 10 });
  expect(told()).toBe("How you come across, from 0 to 100: sass 10.");
});
