// Not built yet.
import type { FaceBundle, FaceCalibration, FaceCategory } from "#common/bots/face-bundle.ts";

/** The pictures that belong to a portrait. */
export async function getCustomFaceBundle(_botId: string, _portrait: string): Promise<FaceBundle | undefined> {
  return undefined;
}

export async function saveCustomFaceBundle(_botId: string, _portrait: string, _face: FaceBundle): Promise<void> {}

/** Finds eyes and mouth in a portrait. */
export async function extractAvatarFacialCalibrationWithAI(_portrait: string, _category: FaceCategory): Promise<FaceCalibration | undefined> {
  return undefined;
}
