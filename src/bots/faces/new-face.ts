/*
 * Gives one bot, or all of them in turn, a portrait to wear. A request first looks through the
 * library, then has a portrait drawn, and in "find" mode falls back on a built-in preset if the
 * drawing fails. Changes go through the manager, in the order library, expressions, bot, because
 * the bot is given the portrait together with its finished expressions. The run over all bots uses
 * the same path for each and compares portraits before and after to tell who really got a new
 * face.
 */
import type { FaceCategory } from "#common/bots/face-bundle.ts";
import { counted } from "#common/text/counted.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { drawPicture } from "#models/clients/draw-picture.ts";
import { redrawPicture } from "#platform/redraw-picture.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { customFaces } from "../database/face-bundles.ts";
import type { BotManager } from "../manager/bot-manager-types.ts";
import type { FacedBots } from "../manager/platform-studio.ts";
import { normalizeFaceCategory } from "./face-category.ts";
import { portraitOf } from "./face-choice.ts";
import { builtInFacePresets } from "./face-presets.ts";
import type { InstalledFace, NewFaceOptions } from "./face-types.ts";
import { computeFaceUrlHash } from "./portrait-addresses.ts";

const longestSide = 1024;

/**
 * Each text is set between "Draw " and ": one face from the front", so it has to be a phrase
 * without a full stop. The Record type demands a text for any category that is added.
 */
const styles: Record<FaceCategory, string> = {
  realistic_3d: "a photorealistic portrait with soft studio light",
  anime_3d: "a cel-shaded anime character in 3D",
  cartoon_3d: "a friendly cartoon character in 3D, as in an animated film",
  cute_2d: "a cute flat 2D character with large eyes",
};

/** Gives the bot a portrait that fits the description: one that is there, or a new one. */
export async function findAndInstallFaceForBot(
  core: FacedBots, manager: BotManager, botId: string, prompt = "", { mode = "find", stylePreset, forceRegenerate = false, onProgress }: NewFaceOptions = {},
): Promise<InstalledFace> {
  const bot = core.find(botId);
  if (!bot) return { ok: false, message: "There is no such bot.", candidates: [] };
  const described = prompt.trim();
  // Without a description, the bot describes itself: the name "Nova" and the badge "Sales" give
  // "Nova, Sales" if there is no short description. Empty parts drop out, so no comma is left
  // dangling.
  const character = described || [bot.name, bot.shortDescription || bot.badge].filter(Boolean).join(", ");
  const presetId = bot.facePresetId ?? "";
  const category = stylePreset ?? normalizeFaceCategory("", character, botId);

  // Without a style asked for, the whole library counts.
  const ofStyle = customFaces.getState().library.filter((face) => !stylePreset || face.category === stylePreset);
  // Library entries are compared by this hash, not by address, so a portrait that has since become
  // a file of the host is still recognised. It is "" for a bot without a portrait.
  const worn = computeFaceUrlHash(portraitOf(bot));
  const isInLibrary = ofStyle.some((face) => face.id === worn);
  // He may have taken it out of the library since.
  if (worn && !isInLibrary && !described && !stylePreset && !forceRegenerate) return { ok: true, message: `${bot.name} keeps its face.`, candidates: [portraitOf(bot)] };
  // A description has to match an entry's prompt, so entries without one never fit. Without a
  // description, the portrait being worn goes first, then one that was made for this bot.
  const known = forceRegenerate ? undefined
    : described ? findFitting(described, ofStyle, (face) => face.prompt ?? "")
      : ofStyle.find((face) => face.id === worn) ?? ofStyle.find((face) => face.botId === botId);
  if (known) {
    await manager.updateBotFacePreset(botId, presetId, known.url, known.prompt ?? "");
    return { ok: true, message: `${bot.name} has a face of your library now.`, candidates: [known.url] };
  }
  // Whatever fails from here on, be it drawing, storing or making expressions, ends in the same
  // fallback.
  try {
    onProgress?.("Drawing the portrait…");
    const drawing = await drawPicture(`${character}. Draw ${styles[category]}: one face from the front, looking at the camera, with closed lips and open eyes, head and shoulders, plain background, no text.`, loadSettings());
    // As it comes, it is ten times as large, and the library is loaded as a whole.
    const portrait = await redrawPicture(drawing, longestSide).catch(() => drawing);
    // Stored before the expressions are made, so that a failure there doesn't lose the drawing: a
    // later call without a description can find it by its botId. The prompt is what the owner
    // wrote, not the text made up from the bot's name.
    await manager.addCustomFaceToLibrary({ url: portrait, category, botId, prompt: described, createdAt: Date.now() });
    onProgress?.("Giving it expressions…");
    const customFrames = await manager.upgradeSavedPortraitToV4StudioRig(botId, portrait);
    await manager.updateBotFacePreset(botId, presetId, portrait, described, { customFrames });
    // A missing calibration counts as sure; only an explicit low mark asks the owner to adjust the
    // points.
    const isSure = !customFrames.calibration?.gazeConfidenceLow;
    return { ok: true, message: `${bot.name} has a new face.${isSure ? "" : " Drag the points to its eyes and mouth."}`, candidates: [portrait] };
  } catch (error) {
    // With no description there are no words to match, so no preset is chosen and the reason for
    // the failure is reported instead.
    const preset = mode === "find" ? findFitting(described, builtInFacePresets, ({ name, defaultSearchPrompt }) => `${name} ${defaultSearchPrompt}`) : undefined;
    if (!preset) return { ok: false, message: reasonOf(error), candidates: [] };
    // The empty portrait takes the bot's own away, so that the preset can show.
    await manager.updateBotFacePreset(botId, preset.id, "", described);
    return { ok: true, message: `${bot.name} looks like ${preset.name} now. Nothing new was drawn: ${reasonOf(error)}`, candidates: [] };
  }
}

/**
 * Goes through the bots one after another, and one that fails doesn't stop the rest. The answer
 * names the bots whose portrait changed, counts the failures and gives the reason of the first.
 */
export async function autoFindAndInstallFacesForAllBots(core: FacedBots, manager: BotManager, style = "", options: NewFaceOptions = {}): Promise<string> {
  const names: string[] = [];
  const obstacles: string[] = [];
  const { bots } = core.getState();
  for (const [index, { id, name, badge }] of bots.entries()) {
    const onProgress = (status: string) => options.onProgress?.(`${name}, ${index + 1} of ${bots.length}: ${status}`);
    // An empty style leaves the prompt empty, and each bot is then judged by its own description.
    // Otherwise the bot's name and badge make each prompt its own, and a library entry fits only
    // if its prompt has all these words.
    const prompt = style && `${style}, ${name} (${badge}) 3D character model bust portrait, looking at camera`;
    // Looks the bot up again at each call, because its portrait may have changed in between; a bot
    // that has been removed counts as having none.
    const faceOf = () => computeFaceUrlHash(portraitOf(core.find(id) ?? {}));
    const before = faceOf();
    const { ok, message } = await manager.findAndInstallFaceForBot(id, prompt, { ...options, onProgress });
    // An ok answer may also mean that the face was kept, so only a changed hash counts as a new
    // one.
    if (!ok) obstacles.push(message);
    else if (faceOf() !== before) names.push(name);
  }
  const done = `Successfully generated and installed 3D/HD character faces for ${counted(names.length, "bot")}: ${names.join(", ")}.`;
  const [obstacle] = obstacles;
  if (!obstacle) return names.length > 0 ? done : "All your bots have faces of their own.";
  // First, as the list of names is long.
  return names.length > 0 ? `${counted(obstacles.length, "bot")} got no face: ${obstacle.replace(/\.?$/, ".")} ${done}` : obstacle;
}

/** One whose text has every word that is asked for: "an old man with a cap" is no old woman with one. */
function findFitting<Face>(wanted: string, faces: readonly Face[], textOf: (face: Face) => string): Face | undefined {
  // Without this check, every() would be true for an empty list and the first face would fit
  // anything.
  const words = wordsIn(wanted);
  return words.length === 0 ? undefined : faces.find((face) => {
    const own = new Set(wordsIn(textOf(face)));
    return words.every((word) => own.has(word));
  });
}
