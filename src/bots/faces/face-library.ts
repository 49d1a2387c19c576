/*
 * Keeps the library of portraits that the owner has made or brought, one entry per picture, known
 * by the hash of its data URL. At the start, entries from the database, the worn portraits and the
 * host's saved files are merged into it; later additions go through the same merge. Deletions are
 * noted apart from the entries, and the merge leaves out what is noted, so a deleted face can't
 * come back from another source. Files go only when no bot wears the face.
 */
import { z } from "zod";
import { faceCategories, faceRigVersion, type FaceCategory } from "#common/bots/face-bundle.ts";
import { botAssetUrl } from "#common/net/bot-files.ts";
import { entriesByName, entriesOf } from "#common/stored/entries.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { changeCustomFaceLibrary, customFaces, forgetFace, getCustomFaceLibraryEntries, type CustomFaceEntry } from "../database/face-bundles.ts";
import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import type { FacedBots } from "../manager/platform-studio.ts";
import { normalizeFaceCategory } from "./face-category.ts";
import { portraitOf } from "./face-choice.ts";
import type { FaceOperations, NewFaceEntry } from "./face-types.ts";
import { addressesOf, computeFaceUrlHash, notePortraitAddress } from "./portrait-addresses.ts";

type Library = Pick<FaceOperations, "getCategorizedCustomFaceLibrary" | "addCustomFaceToLibrary" | "deleteCustomFaceFromLibrary">;

/** By the portrait's hash; false for one that is back. */
const deletedFaces = storedRecord<Record<string, boolean>>({ key: "daravor_deleted_faces_v1", schema: entriesByName(z.boolean()), initial: {} });
/** Earlier versions kept those of each browser in a list. */
const deletedHere = storedRecord<string[]>({ key: "daravor_deleted_custom_face_hashes_v1", schema: entriesOf(z.string()), initial: [] });
/**
 * The newer record decides where it has an entry, even false; the older list counts only for
 * hashes it doesn't know.
 */
const isDeleted = (hash: string) => deletedFaces.getState()[hash] ?? deletedHere.getState().includes(hash);
/**
 * A face that is back is noted as false and not dropped from the record, or a mention in the older
 * list would hide it again.
 */
const noteDeleted = (hash: string, isGone: boolean) => deletedFaces.update((faces) => ({ ...faces, [hash]: isGone }));
const storedFaces = /^daravor_(?:custom_frames|face_bundle)_/;

/** The portraits that the owner has made or brought. */
export function createFaceLibrary(core: Pick<FacedBots, "findWearers">): Library {
  return {
    async getCategorizedCustomFaceLibrary() {
      const known = await getCustomFaceLibraryEntries();
      const library = known.filter(({ id }) => !isDeleted(id));
      // They were deleted in another browser.
      if (library.length < known.length) await changeCustomFaceLibrary((entries) => entries.filter(({ id }) => !isDeleted(id)));
      const ofCategory = (category: FaceCategory) => library.filter((face) => face.category === category);
      // Each category gets a list, empty if it has no faces, so callers needn't check for a
      // missing one.
      return Object.fromEntries(faceCategories.map((category) => [category, ofCategory(category)])) as Record<FaceCategory, CustomFaceEntry[]>;
    },

    async addCustomFaceToLibrary(face) {
      if (!face.url.startsWith("data:image/")) return null;
      const id = computeFaceUrlHash(face.url);
      // This has to come before the merge, which skips faces that are noted as deleted.
      noteDeleted(id, false);
      // The new face stands last, so that what it says goes before what the entry said.
      await changeCustomFaceLibrary((entries) => mergeFaces([...entries, face]));
      return customFaces.getState().library.find((entry) => entry.id === id) ?? null;
    },

    async deleteCustomFaceFromLibrary(face) {
      if (!face) return;
      // Anything but a data URL is taken for the hash itself, so an entry's id works too.
      const hash = face.startsWith("data:image/") ? computeFaceUrlHash(face) : face;
      noteDeleted(hash, true);
      await changeCustomFaceLibrary((entries) => entries.filter(({ id }) => id !== hash));
      // A bot that has this face keeps it.
      const isWorn = core.findWearers().some((bot) => computeFaceUrlHash(portraitOf(bot)) === hash);
      if (isWorn) return;
      // Addresses noted for the portrait and those in its kept bundles may overlap, hence the set
      // below. Values that are no text, such as the points, are filtered out.
      const pictures = [...addressesOf(hash), ...Object.values(await forgetFace(hash))];
      const files = new Set(pictures.filter((picture) => typeof picture === "string").flatMap((picture) => /^vyra-asset:\/\/(.+)$/.exec(picture)?.[1] ?? []));
      // A file that can't be deleted doesn't stop the rest.
      for (const fileName of files) await getShellBridge()?.deleteSavedBotFace?.({ id: hash, fileName }).catch(() => {});
    },
  };
}

/** Brings together what this browser, the bots and the host have. To be called once in a window, before the library is used. */
export async function hydrateAndMigrateCustomFaceLibrary(core: BotManagerCore): Promise<void> {
  forgetOlderRigs();
  const worn = core.getState().bots.map((bot) => ({ url: portraitOf(bot), botId: bot.id, prompt: bot.customFacePrompt, createdAt: bot.updatedAt }));
  // Without a host, or if it fails, the library is made up from the other two sources.
  const saved = await getShellBridge()?.listSavedBotFaces?.().catch(() => null);
  const files = (saved?.ok ? saved.items : []).map(({ dataUrl, fileName, ...face }): NewFaceEntry => {
    // Ties the file's address to the hash of its picture, so that a bot holding the address is
    // known to wear this portrait. The name is taken to have two parts, as in "a/b.jpeg".
    notePortraitAddress(botAssetUrl(...(fileName.split("/") as [string, string])), computeFaceUrlHash(dataUrl));
    return { ...face, url: dataUrl, fileName };
  });
  // Later sources win in the merge: a file's details go before a worn face's, and those before the
  // entry's. Worn portraits that are stored addresses are skipped there, as they hold no picture.
  await changeCustomFaceLibrary((entries) => mergeFaces([...entries, ...worn, ...files]));
}

/** One entry for each portrait. What is said of it later holds; what is left out then is known from before. */
function mergeFaces(faces: readonly NewFaceEntry[]): CustomFaceEntry[] {
  const merged = new Map<string, CustomFaceEntry>();
  for (const { url, ...face } of faces) {
    const id = computeFaceUrlHash(url);
    if (!url.startsWith("data:image/") || isDeleted(id)) continue;
    // withoutUndefined keeps a missing detail from wiping out a known one: { prompt: "a knight" }
    // followed by { prompt: undefined } still gives "a knight".
    const { category, botId, prompt, fileName, createdAt = Date.now() } = { ...merged.get(id), ...withoutUndefined(face) };
    // The category is worked out again from the merged details; one that is already known goes
    // before the words of the prompt.
    merged.set(id, { id, url, category: normalizeFaceCategory(category, prompt, botId), ...withoutUndefined({ botId, prompt, fileName }), createdAt });
  }
  return [...merged.values()].sort((one, other) => other.createdAt - one.createdAt);
}

/** Their expressions don't fit together with today's. */
function forgetOlderRigs(): void {
  // Object.keys gives a list of its own, so removing entries on the way skips none.
  for (const key of Object.keys(localStorage).filter((name) => storedFaces.test(name))) {
    // The version is looked for in the raw text, without parsing, so an entry that is damaged or
    // names no version goes as well.
    if (!keyValueStore.read(key)?.includes(`"_rigVersion":"${faceRigVersion}"`)) keyValueStore.remove(key);
  }
}
