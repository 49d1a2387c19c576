/*
 * Puts the face operations behind a lazy import, so that callers see the full interface at once.
 * Each operation awaits load, which opens the real implementation once and shares it, and then
 * passes its arguments on. Opening brings the library of custom faces up to date before any
 * operation can use it.
 */
import type { FaceOperations } from "../../faces/face-types.ts";
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { BotManager } from "../bot-manager-types.ts";
import { withPlatforms } from "../platform-studio.ts";

/** They load with the first face that is changed. */
export function createFaceOperations(core: BotManagerCore, manager: BotManager): FaceOperations {
  let loading: Promise<FaceOperations> | undefined;

  function load(): Promise<FaceOperations> {
    // The promise itself is kept, so calls that arrive during loading share one import and one
    // migration. After a failure it is dropped: those waiting get the error, and the next call
    // tries again.
    loading ??= open().catch((error: unknown) => {
      loading = undefined;
      throw error;
    });
    return loading;
  }

  async function open(): Promise<FaceOperations> {
    const [{ createBotFaces }, { hydrateAndMigrateCustomFaceLibrary }] = await Promise.all([import("../../faces/bot-faces.ts"), import("../../faces/face-library.ts")]);
    // Awaited before the faces are created, so no operation runs on a library that is still being
    // migrated.
    await hydrateAndMigrateCustomFaceLibrary(core);
    return createBotFaces(withPlatforms(core), manager);
  }

  return {
    updateBotFacePreset: async (...given) => (await load()).updateBotFacePreset(...given),
    installOwnPortrait: async (...given) => (await load()).installOwnPortrait(...given),
    moveFacePoints: async (...given) => (await load()).moveFacePoints(...given),
    getSavedFaceBundleForUrl: async (...given) => (await load()).getSavedFaceBundleForUrl(...given),
    upgradeSavedPortraitToV4StudioRig: async (...given) => (await load()).upgradeSavedPortraitToV4StudioRig(...given),
    extractAvatarFacialCalibrationWithAI: async (...given) => (await load()).extractAvatarFacialCalibrationWithAI(...given),
    findAndInstallFaceForBot: async (...given) => (await load()).findAndInstallFaceForBot(...given),
    autoFindAndInstallFacesForAllBots: async (...given) => (await load()).autoFindAndInstallFacesForAllBots(...given),
    getCategorizedCustomFaceLibrary: async () => (await load()).getCategorizedCustomFaceLibrary(),
    addCustomFaceToLibrary: async (...given) => (await load()).addCustomFaceToLibrary(...given),
    deleteCustomFaceFromLibrary: async (...given) => (await load()).deleteCustomFaceFromLibrary(...given),
  };
}
