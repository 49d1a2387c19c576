/*
 * Brings together what can be done with a bot's records, pictures, pages, recordings and voices.
 * Operations that are the same for every window are built once; those for the list of bots are
 * made anew for the window that asks, over one shared copy. Calls pass on to BotFiles, the
 * database or a voice service, and failures come back as answers with a reason.
 */
import { join } from "node:path";
import { partitionOfBot } from "#common/bots/bot-partition.ts";
import { botAssetUrl } from "#common/net/bot-files.ts";
import { storedMediaUrl } from "#common/net/media-bridge.ts";
import type { BotOperations } from "#common/operations/bot-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { SectionAssignments } from "../atlas/assignments/section-assignments.ts";
import { bytesOfDataUrl } from "../media/save-attachment.ts";
import type { DataFolder } from "../data/data-folder.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { botDatabaseOperations } from "./bot-database.ts";
import type { DockedViews } from "../views/docked-views.ts";
import type { OwnersWindows } from "../windows/owners-windows.ts";
import type { BotFiles } from "./bot-files.ts";
import { botsCopy } from "./bots-copy.ts";
import { cloneVoice } from "./clone-voice.ts";
import { createGeminiVoice } from "./create-voice.ts";

type Offered = Pick<
  BotOperations,
  "botMarketSave" | "botMarketLoad" | "botAssetSaveDataUrl" | "importOrCloneBotVoice" | "createPersistentGeminiVoice" | "purgeBotLocalFiles" | "listSavedBotFaces" | "deleteSavedBotFace"
  | "readLocalBotDb" | "writeLocalBotDb" | "botWorkspaceWriteUi"
>;

/**
 * Without views a purge leaves window profiles alone, and without windows nobody is told of
 * changed bots.
 */
interface BotParts {
  files: BotFiles;
  assignments: Pick<SectionAssignments, "removeBot">;
  views?: Pick<DockedViews, "forgetPartition"> | undefined;
  windows?: Pick<OwnersWindows, "tell"> | undefined;
  elevenLabs?: string;
}

export function botFamily(
  { path, database }: Pick<DataFolder, "path" | "database">,
  { files, assignments, views, windows, elevenLabs = "https://api.elevenlabs.io" }: BotParts,
): (window?: PageWindow) => Offered {
  // Made once, outside the function returned below, so that the windows share one merged list. A
  // copy for each window would merge against a list of its own and overwrite what others saved.
  const copyFor = botsCopy(join(path, "bots.json"), path, windows);

  const operations: Omit<Offered, "botMarketSave" | "botMarketLoad"> = {
    ...botDatabaseOperations(database),
    async botAssetSaveDataUrl({ botId, slotKey, dataUrl }) {
      try {
        return { ok: true, url: botAssetUrl(botId, files.saveImage(botId, slotKey, dataUrl)) };
      } catch (error) {
        return { ok: false, error: `The picture could not be stored: ${reasonOf(error)}` };
      }
    },
    botWorkspaceWriteUi: (page) => outcomeOf(async () => ({ filePath: await files.savePage(page) })),
    importOrCloneBotVoice: ({ botId, botName, fileName, dataUrl, emotionTag, cloneWithElevenLabs, elevenlabsKey }) => outcomeOf(async () => {
      // A data URL that can't be read becomes an empty clip, which saveVoiceClip then refuses with
      // its own message.
      const content = bytesOfDataUrl(dataUrl) ?? Buffer.alloc(0);
      // The recording is stored before ElevenLabs is asked, so a failed copy of the voice doesn't
      // lose it.
      const path = files.saveVoiceClip(botId, emotionTag, fileName, content);
      const stored = { mediaUrl: storedMediaUrl(path) };
      if (!cloneWithElevenLabs) return stored;
      try {
        const clonedElevenLabsVoiceId = await cloneVoice(elevenLabs, elevenlabsKey, { botName, path, content });
        return { ...stored, clonedElevenLabsVoiceId, cloneMessage: `${botName} speaks with the voice of "${fileName}" now.` };
      } catch (error) {
        // This still counts as success, since the recording is there; the lack of
        // clonedElevenLabsVoiceId and the message tell the difference.
        return { ...stored, cloneMessage: `The recording is kept, but ElevenLabs did not copy its voice: ${reasonOf(error)}` };
      }
    }),
    createPersistentGeminiVoice: (voice) => outcomeOf(() => createGeminiVoice(voice)),
    async purgeBotLocalFiles(botId) {
      try {
        // The steps run in this order, and one that throws keeps the later ones from running. The
        // purge can then be asked for again: a folder that is already gone gives an empty list
        // instead of an error.
        const deletedFiles = files.purge(botId);
        await views?.forgetPartition(partitionOfBot(botId));
        assignments.removeBot(botId);
        return { ok: true, deletedCount: deletedFiles.length, deletedFiles };
      } catch (error) {
        return { ok: false, error: `The bot's files could not be deleted: ${reasonOf(error)}` };
      }
    },
    listSavedBotFaces: () => outcomeOf(async () => ({ items: await files.portraits() })),
    deleteSavedBotFace: ({ fileName }) => outcomeOf(async () => {
      await files.deleteImage(fileName);
      return {};
    }),
  };
  return (window) => ({ ...operations, ...copyFor(window) });
}
