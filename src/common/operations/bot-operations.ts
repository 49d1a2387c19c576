import { z } from "zod";
import { botIdPattern } from "../net/bot-files.ts";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const botIdSchema = z.string().regex(botIdPattern, "This is no bot's id.");
const imageSchema = z.object({
  dataUrl: z.string(),
  botId: botIdSchema,
  /** What the picture shows: "avatar", or the expression. */
  slotKey: z.string(),
});

/** The files of the owner's bots, and a copy of their records. */
export interface BotOperations {
  /** Takes the page's whole store of bots. */
  botMarketSave(store: Readonly<Record<string, unknown>>): Promise<void>;
  /** What was saved last; null before that. */
  botMarketLoad(): Promise<unknown>;
  /** Makes an inline image a file of the bot. */
  botAssetSaveDataUrl(image: z.infer<typeof imageSchema>): Promise<Outcome<{ url: string }>>;
  purgeBotLocalFiles(botId: string): Promise<Outcome<{ deletedCount: number; deletedFiles: string[] }>>;
}

export const botArguments: ArgumentSchemas<BotOperations> = {
  botMarketSave: z.tuple([z.record(z.string(), z.unknown())]),
  botMarketLoad: z.tuple([]),
  botAssetSaveDataUrl: z.tuple([imageSchema]),
  purgeBotLocalFiles: z.tuple([botIdSchema]),
};
