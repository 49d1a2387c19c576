import type { FaceCategory } from "#common/bots/face-bundle.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { drawPortrait } from "#models/clients/draw-portrait.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { customFaces } from "../database/face-bundles.ts";
import type { BotManager } from "../manager/bot-manager-types.ts";
import type { FacedBots } from "../manager/platform-studio.ts";
import { normalizeFaceCategory } from "./face-category.ts";
import { builtInFacePresets } from "./face-presets.ts";
import type { InstalledFace, NewFaceOptions } from "./face-types.ts";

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
  const character = prompt.trim() || [bot.name, bot.shortDescription || bot.badge].filter(Boolean).join(", ");
  const presetId = bot.facePresetId ?? "";
  const category = stylePreset ?? normalizeFaceCategory("", character, botId);

  const ofStyle = customFaces.getState().library.filter((face) => !stylePreset || face.category === stylePreset);
  const known = forceRegenerate ? undefined : nearest(character, ofStyle, (face) => face.prompt ?? "", 0.6);
  if (known) {
    await manager.updateBotFacePreset(botId, presetId, known.url, known.prompt);
    return { ok: true, message: `${bot.name} has a face of your library now.`, candidates: [known.url] };
  }
  try {
    onProgress?.("Drawing the portrait…");
    const portrait = await drawPortrait(`${character}. Draw ${styles[category]}: one face from the front, looking at the camera, with closed lips and open eyes, head and shoulders, plain background, no text.`, loadSettings());
    await manager.addCustomFaceToLibrary({ url: portrait, category, botId, prompt: character, createdAt: Date.now() });
    onProgress?.("Giving it expressions…");
    const customFrames = await manager.upgradeSavedPortraitToV4StudioRig(botId, portrait);
    await manager.updateBotFacePreset(botId, presetId, portrait, character, { customFrames });
    return { ok: true, message: `${bot.name} has a new face.`, candidates: [portrait] };
  } catch (error) {
    const preset = mode === "find" ? nearest(character, builtInFacePresets, ({ name, defaultSearchPrompt }) => `${name} ${defaultSearchPrompt}`, 0.2) : undefined;
    if (!preset) return { ok: false, message: reasonOf(error), candidates: [] };
    await manager.updateBotFacePreset(botId, preset.id, "", character);
    return { ok: true, message: `${bot.name} looks like ${preset.name} now. Nothing new was drawn: ${reasonOf(error)}`, candidates: [] };
  }
}

export async function autoFindAndInstallFacesForAllBots(core: FacedBots, manager: BotManager, style = "", options: NewFaceOptions = {}): Promise<string> {
  const names: string[] = [];
  let obstacle = "";
  for (const { id, name, badge } of core.getState().bots) {
    const prompt = style && `${style}, ${name} (${badge}) 3D character model bust portrait, looking at camera`;
    const { ok, message } = await manager.findAndInstallFaceForBot(id, prompt, options);
    if (ok) names.push(name);
    else obstacle ||= message;
  }
  if (names.length === 0) return obstacle;
  return `Successfully generated and installed 3D/HD character faces for ${names.length} bots: ${names.join(", ")}.`;
}

/** The one whose text has most of the words that are asked for, and at least this share of them. */
function nearest<Face>(wanted: string, faces: readonly Face[], textOf: (face: Face) => string, leastShare: number): Face | undefined {
  const words = wordsOf(wanted);
  const shares = faces.map((face) => {
    const own = new Set(wordsOf(textOf(face)));
    return words.filter((word) => own.has(word)).length / Math.max(1, words.length);
  });
  const best = Math.max(0, ...shares);
  return best >= leastShare ? faces[shares.indexOf(best)] : undefined;
}

const wordsOf = (text: string) => text.toLowerCase().match(/[\p{L}\p{N}]{4,}/gu) ?? [];
