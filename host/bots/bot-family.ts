import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { botAssetUrl } from "#common/net/bot-files.ts";
import type { BotOperations } from "#common/operations/bot-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { writeFileAtomically } from "../data/atomic-file.ts";
import type { BotFiles } from "./bot-files.ts";

export function botFamily(dataFolder: string, files: BotFiles): () => BotOperations {
  const copy = join(dataFolder, "bots.json");

  const operations: BotOperations = {
    botMarketSave: async (store) => writeFileAtomically(copy, JSON.stringify(store)),
    botMarketLoad: async () => (existsSync(copy) ? JSON.parse(readFileSync(copy, "utf8")) : null),
    async botAssetSaveDataUrl({ botId, slotKey, dataUrl }) {
      try {
        return { ok: true, url: botAssetUrl(botId, files.saveImage(botId, slotKey, dataUrl)) };
      } catch (error) {
        return { ok: false, error: `The picture could not be stored: ${reasonOf(error)}` };
      }
    },
    async purgeBotLocalFiles(botId) {
      try {
        const deletedFiles = files.purge(botId);
        return { ok: true, deletedCount: deletedFiles.length, deletedFiles };
      } catch (error) {
        return { ok: false, error: `The bot's files could not be deleted: ${reasonOf(error)}` };
      }
    },
  };
  return () => operations;
}
