import type { FaceBundle } from "#common/bots/face-bundle.ts";

/** The pictures that belong to a portrait. They load with the first bot that has one. */
export async function findSavedFace(botId: string, portrait: string): Promise<FaceBundle | null> {
  const { getCustomFaceBundle, loadCustomFaces } = await import("../database/face-bundles.ts");
  await loadCustomFaces();
  return getCustomFaceBundle(botId, portrait);
}
