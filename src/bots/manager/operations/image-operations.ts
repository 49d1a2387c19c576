/*
 * Moves inline images out of bot records and stored faces into files, through the desktop shell,
 * and puts the files' addresses in their place. Single images, sets of frames and the full
 * migration build on one another. Each hands back exactly what it was given when nothing moved,
 * and the callers compare by identity to decide whether to write.
 */
import { isBotAssetUrl } from "#common/net/bot-files.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { computeFaceUrlHash, notePortraitAddress } from "../../faces/portrait-addresses.ts";
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { BotManager, ImageOperations } from "../bot-manager-types.ts";
import type { BotRecord } from "../bot-records.ts";

/** Shorter ones take less room than the trouble is worth. */
const shortestMovedImage = 2048;
const storedFaces = /^daravor_(?:custom_frames|face_bundle)_/;

type Frames = Record<string, unknown>;

export function createImageOperations(core: BotManagerCore, manager: BotManager): ImageOperations {
  return {
    async externalizeSingleDataUrlIfPossible(image, botId, slotKey) {
      // A text of 2047 characters stays and one of 2048 may move. SVG images stay inline at any
      // length, and so does whatever is already an address.
      const isMovable = image.length >= shortestMovedImage && isInlineImage(image) && !image.startsWith("data:image/svg+xml");
      if (!isMovable) return image;
      // Coding programs have a colon in their ids, which no folder may have.
      const answer = await getShellBridge()?.botAssetSaveDataUrl?.({ dataUrl: image, botId: botId.replace(":", "_"), slotKey }).catch(() => null);
      // No shell, a failed call or an unexpected address all leave the image inline, so no picture
      // is lost.
      if (!answer?.ok || !isBotAssetUrl(answer.url)) return image;
      // The new address no longer contains the image, so the hash of the old data is noted with it
      // for the two portrait slots.
      if (["avatar", "neutral"].includes(slotKey)) notePortraitAddress(answer.url, computeFaceUrlHash(image));
      return answer.url;
    },

    async externalizeFrames(face, botId) {
      const moved: Frames = {};
      await Promise.all(Object.entries(face).map(async ([name, image]) => {
        // Calibration, names with a leading underscore and values that aren't text are no images,
        // and stay untouched.
        if (name === "calibration" || name.startsWith("_") || typeof image !== "string") return;
        const address = await manager.externalizeSingleDataUrlIfPossible(image, botId, name);
        if (address !== image) moved[name] = address;
      }));
      // The same object comes back when nothing moved; moveFace and moveStoredFaces rely on that.
      return Object.keys(moved).length > 0 ? { ...face, ...moved } : face;
    },

    async migrateResidualBase64AvatarsToVyraAssetScheme() {
      if (!getShellBridge()?.botAssetSaveDataUrl) return;
      // The array is kept to see afterwards whether any record was replaced; otherwise nothing
      // needs saving.
      const before = core.getState().bots;
      for (const bot of before) await moveFace(bot);
      if (core.getState().bots !== before) await core.save();
      await moveStoredFaces();
    },
  };

  async function moveFace(bot: BotRecord): Promise<void> {
    const { id, customAvatarUrl, customFrames } = bot;
    // A missing portrait passes through as it is, and so equals itself in the comparison below.
    const portrait = customAvatarUrl && (await manager.externalizeSingleDataUrlIfPossible(customAvatarUrl, id, "avatar"));
    const frames = customFrames && (await manager.externalizeFrames(customFrames, id));
    if (portrait === customAvatarUrl && frames === customFrames) return;
    // The owner may have chosen another face meanwhile.
    core.changeBot(id, (current) => ({
      ...current,
      customAvatarUrl: current.customAvatarUrl === customAvatarUrl ? portrait : current.customAvatarUrl,
      customFrames: current.customFrames === customFrames ? frames : current.customFrames,
    }));
  }

  /** The faces that lie beside the records, by bot or by portrait. */
  async function moveStoredFaces(): Promise<void> {
    try {
      for (const key of Object.keys(localStorage).filter((name) => storedFaces.test(name))) {
        const text = keyValueStore.read(key);
        // Short texts and those without an inline image are skipped before the costlier parsing.
        if (!text || text.length < 4096 || !text.includes("data:image/")) continue;
        const frames = JSON.parse(text) as Frames;
        // What follows the prefix, cut to 32 characters, stands in for the bot's id; "bundle" if
        // nothing follows.
        const moved = await manager.externalizeFrames(frames, key.replace(storedFaces, "").slice(0, 32) || "bundle");
        // Moving takes time, so the entry is read again: had it changed meanwhile, writing would
        // undo the newer version.
        if (moved !== frames && keyValueStore.read(key) === text) keyValueStore.write(key, JSON.stringify(moved));
      }
    } catch (error) {
      console.warn("[DaraVor Bots] stored faces keep their inline images", error);
    }
  }
}

function isInlineImage(text: string): boolean {
  return text.startsWith("data:image/");
}
