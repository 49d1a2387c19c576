// Not built yet.
import type { FaceCalibration, FaceCategory } from "#common/bots/face-bundle.ts";

/** Finds eyes and mouth in a portrait. */
export async function extractAvatarFacialCalibrationWithAI(_portrait: string, _category: FaceCategory): Promise<FaceCalibration | undefined> {
  return undefined;
}
