/*
 * Changes what face a bot wears, and keeps its pictures, points and expressions in step with that.
 * A choice of the owner's, moved points and newly drawn expressions all end in the same step,
 * which stores the whole pictures under the portrait, has them put away as files, changes the bot,
 * saves it and then tells the windows. Drawing and storing take time, so each path checks before
 * the change that it is still wanted. Maps shared by the methods hold the latest choice and points
 * of each bot and the drawings under way for each portrait.
 */
import { faceRigVersion, isStudioAi6FrameBundle, type FaceBundle, type FaceCalibration } from "#common/bots/face-bundle.ts";
import { shownImageUrl } from "#common/net/bot-files.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { getCustomFaceBundle, isOwnPicture, loadCustomFaces, saveCustomFaceBundle } from "../database/face-bundles.ts";
import { openBotDatabase } from "../database/open-bot-database.ts";
import type { BotManager } from "../manager/bot-manager-types.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import type { FacedBots } from "../manager/platform-studio.ts";
import { suitingVoice } from "../voices/suiting-voice.ts";
import { broadcastCustomFramesUpdate } from "./announce-face.ts";
import { portraitOf } from "./face-choice.ts";
import { createFaceLibrary } from "./face-library.ts";
import type { FaceOperations } from "./face-types.ts";
import { autoFindAndInstallFacesForAllBots, findAndInstallFaceForBot } from "./new-face.ts";
import { computeFaceUrlHash } from "./portrait-addresses.ts";
import { drawFace } from "./portrait/draw-face.ts";
import { shapeOf } from "./portrait/face-shape.ts";

/** The page's store is small, and the settings stand there too. */
const longestStoredFace = 20_000;

/**
 * Methods call one another through the manager, while the core finds, changes and saves the bot
 * records.
 */
export function createBotFaces(core: FacedBots, manager: BotManager): FaceOperations {
  const upgrades = new Map<string, Promise<FaceBundle>>();
  let forAll: Promise<string> | undefined;
  const newestPoints = new Map<string, FaceCalibration>();
  const newestChoices = new Map<string, symbol>();

  return {
    ...createFaceLibrary(core),

    async updateBotFacePreset(botId, facePresetId, given, characterPrompt, options = {}) {
      const bot = core.find(botId);
      if (!bot) return;
      // Two symbols are never equal, even with the same text, so this marks one call. It is noted
      // before the first await, so the order of the calls decides which is newest, not the order
      // in which they finish.
      const choice = Symbol(botId);
      newestChoices.set(botId, choice);
      // The lookup of a kept bundle below is synchronous, so the faces have to be loaded first.
      await loadCustomFaces();
      const { clearCustomAvatar, clearCustomPrompt, customFrames } = options;
      // An empty address clears the portrait; undefined keeps the one worn, for example when only
      // the character or the prompt changes.
      const isClearing = clearCustomAvatar || given === "";
      const wanted = given ?? portraitOf(bot);
      // Pictures of other sites change or go away.
      const portrait = !isClearing && isOwnPicture(wanted) ? wanted : "";
      // The first complete bundle whose neutral picture is this portrait wins: the one given, then
      // the one kept, then the one worn. A bundle of another portrait is passed over, and without
      // a match the portrait stands alone.
      const face = portrait ? [customFrames, getCustomFaceBundle(botId, portrait), bot.customFrames].find(isFaceOf(portrait)) ?? { neutral: portrait } : undefined;
      // An empty prompt is kept as empty, since ?? falls through only on null and undefined;
      // leaving it out keeps the bot's own.
      const customFacePrompt = clearCustomPrompt ? "" : characterPrompt ?? bot.customFacePrompt ?? "";
      const usualMode = isClearing || clearCustomPrompt ? "anime_live2d" : portrait ? "nano_expression_atlas" : bot.avatarDisplayMode ?? "anime_live2d";
      await wear(botId, portrait, face, {
        facePresetId, customFacePrompt, avatarDisplayMode: options.avatarDisplayMode ?? usualMode,
        voiceProfile: await suitingVoice(manager, bot, { facePresetId, portrait, customFacePrompt }),
      }, () => newestChoices.get(botId) === choice);
      // The bot wears the bare portrait meanwhile. If the drawing fails, it simply keeps it
      // without expressions.
      if (face && !isStudioAi6FrameBundle(face)) void manager.upgradeSavedPortraitToV4StudioRig(botId, portrait).catch(() => {});
    },

    async installOwnPortrait(botId, picture) {
      const bot = core.find(botId);
      if (!bot) return { ok: false, isFound: false, message: "There is no such bot.", candidates: [] };
      // isPortrait is false because this may be any picture of the owner's; the other calls here
      // pass a portrait that is already in use.
      const drawn = await drawFace({ picture, isPortrait: false }).catch(() => null);
      if (!drawn) return { ok: false, isFound: false, message: "This picture can't be read. Take a JPEG, PNG or WebP file.", candidates: [] };
      const { face, isFound } = drawn;
      await Promise.all([
        manager.updateBotFacePreset(botId, bot.facePresetId ?? "", face.neutral, "", { customFrames: face }),
        manager.addCustomFaceToLibrary({ url: face.neutral, botId, createdAt: Date.now() }),
      ]);
      const message = isFound ? `${bot.name} has this face now.` : "No face was found in this picture: drag the points to its eyes and mouth.";
      return { ok: true, isFound, message, candidates: [face.neutral] };
    },

    async moveFacePoints(botId, portrait, calibration) {
      // The calibration object itself is the mark: after the drawing, a different object under
      // this bot means that the points were moved again, and this result is dropped.
      newestPoints.set(botId, calibration);
      await loadCustomFaces();
      const before = getCustomFaceBundle(botId, portrait) ?? { neutral: portrait };
      const moved = { ...before, calibration };
      // A failed drawing gives null, and the points are then kept with the pictures there were.
      const drawn = await pictureAt(before.neutral).then((picture) => drawFace({ picture, isPortrait: true, shape: shapeOf(moved) })).catch(() => null);
      // He may have moved on meanwhile.
      if (newestPoints.get(botId) !== calibration) return;
      // The order of the spreads matters: new pictures replace the old ones, but the portrait, the
      // owner's points and the former _shape are put back over what the drawing returned.
      await keepFace(botId, portrait, { ...moved, ...drawn?.face, neutral: before.neutral, calibration, _shape: before["_shape"] });
    },

    async getSavedFaceBundleForUrl(portrait = "", botId = "") {
      if (!portrait && !botId) return null;
      await loadCustomFaces();
      const bot = core.find(botId);
      // The bot's worn frames may stand in only if no portrait is asked for or it is the worn one;
      // otherwise the caller would get another face's expressions.
      const isOfBot = !portrait || (bot && portraitOf(bot) === portrait);
      const face = getCustomFaceBundle(botId, portrait) ?? (isOfBot ? bot?.customFrames : null);
      if (!face || face._rigVersion === faceRigVersion) return face ?? null;
      // Expressions of another rig version are left out; the portrait and its points still hold.
      return { neutral: face.neutral, calibration: face.calibration };
    },

    upgradeSavedPortraitToV4StudioRig(botId, portrait, onProgress) {
      const key = computeFaceUrlHash(portrait);
      // A second request for the same portrait joins the drawing under way, which keeps the botId
      // it was begun with. The entry goes when the drawing ends, so a failed one can be tried
      // again.
      const upgrade = upgrades.get(key) ?? drawExpressions(botId, portrait).finally(() => upgrades.delete(key));
      upgrades.set(key, upgrade);
      onProgress?.("Looking for eyes and mouth…");
      return upgrade;
    },

    async extractAvatarFacialCalibrationWithAI(portrait) {
      return (await drawFace({ picture: await pictureAt(portrait), isPortrait: true })).face.calibration;
    },

    findAndInstallFaceForBot: (...given) => findAndInstallFaceForBot(core, manager, ...given),
    // While a run is under way, later callers get its result, and their own arguments, onProgress
    // among them, go unused.
    autoFindAndInstallFacesForAllBots(...given) {
      // A second one would pay for the same pictures again.
      forAll ??= autoFindAndInstallFacesForAllBots(core, manager, ...given).finally(() => (forAll = undefined));
      return forAll;
    },
  };

  async function drawExpressions(botId: string, portrait: string): Promise<FaceBundle> {
    const { face } = await drawFace({ picture: await pictureAt(portrait), isPortrait: true });
    // The portrait stays as it was given, so that the bundle is still found by it and matches it
    // later.
    const whole = { ...face, neutral: portrait };
    await keepFace(botId, portrait, whole);
    return whole;
  }

  /** A bot that has the portrait gets its new expressions. */
  async function keepFace(botId: string, portrait: string, face: FaceBundle): Promise<void> {
    // The bot may hold a stored address while the caller names the data URL, so the hashes are
    // compared and not the addresses.
    const isWorn = () => {
      const bot = core.find(botId);
      return bot !== undefined && computeFaceUrlHash(portraitOf(bot)) === computeFaceUrlHash(portrait);
    };
    // The check is passed on because it has to hold again once the pictures are stored. A face not
    // worn is kept under its portrait, with no bot.
    if (isWorn()) await wear(botId, portrait, face, {}, isWorn);
    else await saveCustomFaceBundle("", portrait, face);
  }

  /** The owner may choose another face while the pictures of this one are put away. */
  async function wear(
    botId: string, portrait: string, face: FaceBundle | undefined, change: Partial<BotRecord>, isStillWanted: () => boolean,
  ): Promise<void> {
    // The whole pictures stay with the portrait: another bot may get it, and this one's files go with the bot.
    await saveCustomFaceBundle(botId, portrait, face ?? null);
    const customFrames = face && (await manager.externalizeFrames(face, botId));
    // This must come after the last slow step before the change, or an earlier choice that took
    // longer would overwrite a later one.
    if (!isStillWanted()) return;
    const customAvatarUrl = customFrames?.neutral;
    // Both picture fields are set even when undefined, which is what takes an old portrait off.
    core.changeBot(botId, (current) => ({ ...current, ...change, customAvatarUrl, customFrames }));
    storeFace(botId, portrait, customFrames);
    await core.save();
    // Other windows hear of the face only once it is saved.
    broadcastCustomFramesUpdate(botId, customAvatarUrl, customFrames);
    const { facePresetId = "", avatarDisplayMode = "", customFacePrompt = "" } = core.find(botId) ?? {};
    const look = { facePresetId, avatarDisplayMode, customAvatarUrl: customAvatarUrl ?? "", customFacePrompt };
    void openBotDatabase().then((database) => database.setState("default", botId, look)).catch(() => {});
  }
}

function storeFace(botId: string, portrait: string, face: FaceBundle | undefined): void {
  const text = JSON.stringify(face) ?? "";
  const own = `daravor_custom_frames_${botId}`;
  // Removing the entry also when the text is too long keeps an earlier face from staying there in
  // place of the present one.
  if (!face || text.length > longestStoredFace) return keyValueStore.remove(own);
  keyValueStore.write(own, text);
  if (isStudioAi6FrameBundle(face)) keyValueStore.write(`daravor_face_bundle_${computeFaceUrlHash(portrait)}`, text);
}

/**
 * A bundle without all its expressions is turned down even if the portrait is the same, so the
 * search goes on to the next source.
 */
const isFaceOf = (portrait: string) => (face: FaceBundle | null | undefined): face is FaceBundle =>
  isStudioAi6FrameBundle(face) && computeFaceUrlHash(face?.neutral) === computeFaceUrlHash(portrait);

async function pictureAt(address: string): Promise<Blob> {
  const response = await fetch(shownImageUrl(address));
  if (!response.ok) throw new Error("The portrait is no longer there.");
  return response.blob();
}
