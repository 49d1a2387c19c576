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

const clipSchema = z.object({
  botId: botIdSchema,
  botName: z.string(),
  fileName: z.string(),
  dataUrl: z.string(),
  /** The mood that is heard in it. */
  emotionTag: z.string(),
  cloneWithElevenLabs: z.boolean(),
  elevenlabsKey: z.string(),
});
export type BotVoiceClip = z.infer<typeof clipSchema>;

/** The files of the owner's bots, and a copy of their records. */
export interface BotOperations {
  /** Takes the page's whole store of bots. */
  botMarketSave(store: Readonly<Record<string, unknown>>): Promise<void>;
  /** What was saved last; null before that. */
  botMarketLoad(): Promise<unknown>;
  /** Makes an inline image a file of the bot. */
  botAssetSaveDataUrl(image: z.infer<typeof imageSchema>): Promise<Outcome<{ url: string }>>;
  /** Makes a recording a file of the bot, under an address that holds "botvoice_". Where ElevenLabs can't copy the voice, `cloneMessage` says why. */
  importOrCloneBotVoice(clip: BotVoiceClip): Promise<Outcome<{ mediaUrl: string; clonedElevenLabsVoiceId?: string; cloneMessage?: string }>>;
  purgeBotLocalFiles(botId: string): Promise<Outcome<{ deletedCount: number; deletedFiles: string[] }>>;
}

export const botArguments: ArgumentSchemas<BotOperations> = {
  botMarketSave: z.tuple([z.record(z.string(), z.unknown())]),
  botMarketLoad: z.tuple([]),
  botAssetSaveDataUrl: z.tuple([imageSchema]),
  importOrCloneBotVoice: z.tuple([clipSchema]),
  purgeBotLocalFiles: z.tuple([botIdSchema]),
};
