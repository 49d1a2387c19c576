import { builtInCalibrations } from "#common/bots/built-in-calibrations.ts";
import { faceCategories, faceFrames, type FaceBundle } from "#common/bots/face-bundle.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { readStudioCharacter } from "./studio-character.ts";

const presetsOfCategories = new Map([
  ["gaming", "gamer_valkyrie"], ["coding", "coder_matrix"], ["trading", "wealth_oracle"], ["receptionist", "guardian_halo"], ["smarthome", "guardian_halo"],
]);

/** The face of a bot for which nobody has chosen one. */
export function presetIdForCategory(category = ""): string {
  return presetsOfCategories.get(category) ?? "vyra_orb";
}

export type FaceDisplayMode = "anime_live2d" | "nano_expression_atlas";

/** A character of the studio's, or a portrait with its expressions. The latter had other names once. */
export function resolveFaceDisplayMode(requestedMode: string | undefined, hasCustomPortrait: boolean): FaceDisplayMode {
  const isPortrait = hasCustomPortrait || ["nano_expression_atlas", "portrait_parallax", "photo"].includes(requestedMode ?? "");
  return isPortrait ? "nano_expression_atlas" : "anime_live2d";
}

/** What tells which face a bot has. */
export type FacedBot = Pick<BotRecord, "id" | "facePresetId" | "avatarDisplayMode" | "customAvatarUrl" | "customFrames"> & { category?: string | undefined };

/** A bot's looks and nothing else of it. */
export function lookOf({ facePresetId, avatarDisplayMode, customAvatarUrl, customFrames, category }: FacedBot): Omit<FacedBot, "id"> {
  return { facePresetId, avatarDisplayMode, customAvatarUrl, customFrames, category };
}

export function portraitOf({ customAvatarUrl, customFrames }: Pick<FacedBot, "customAvatarUrl" | "customFrames">): string {
  return customAvatarUrl || customFrames?.neutral || "";
}

/** The name of a built-in face, for a bot without a portrait of its own. */
export function builtInFaceIdOf({ id, facePresetId, category, avatarDisplayMode }: FacedBot): string {
  const style = faceCategories.find((category) => category === facePresetId);
  // Earlier versions have noted the style in the one browser alone.
  if (resolveFaceDisplayMode(avatarDisplayMode, false) === "nano_expression_atlas") return style ?? readStudioCharacter(id) ?? "realistic_3d";
  return facePresetId && Object.hasOwn(builtInCalibrations, facePresetId) ? facePresetId : presetIdForCategory(category);
}

/** For a new bot: the face of its kind, or another where that would stand beside its like. */
export function faceForNewBot(category: string | undefined, others: readonly FacedBot[]): string {
  const taken = new Set(others.map((bot) => (portraitOf(bot) ? "" : builtInFaceIdOf(bot))));
  const characters = Object.keys(builtInCalibrations).filter((id) => !faceCategories.some((style) => style === id));
  const usual = presetIdForCategory(category);
  return [usual, ...characters].find((id) => !taken.has(id)) ?? usual;
}

const built = new Map<string, FaceBundle>();

/** The same object each time. */
export function builtInFace(faceId: string): FaceBundle {
  const known = built.get(faceId);
  if (known) return known;
  const folder = faceCategories.some((category) => category === faceId) ? "expressions" : "presets";
  const addresses = Object.fromEntries(faceFrames.map((frame) => [frame, `/models/${folder}/${faceId}_${frame}.jpg`]));
  const face = { ...addresses, neutral: `/models/${folder}/${faceId}_neutral.jpg`, calibration: builtInCalibrations[faceId] };
  built.set(faceId, face);
  return face;
}
