import { z } from "zod";
import { botDbChangesSchema, type BotDbChanges, type BotDbStore } from "#common/bots/bot-database.ts";
import type { BotVoiceProfile } from "#common/voice/voice-profile.ts";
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

const geminiVoiceSchema = z.object({
  /** Any bot's, a coding program's too. */
  botId: z.string(),
  botName: z.string(),
  prompt: z.string().min(1),
  /** The voice that the description changes. */
  baseVoice: z.string(),
  geminiKey: z.string().min(1),
  /** Where the owner reaches Gemini. */
  address: z.url({ protocol: /^https?$/ }),
});
export type NewGeminiVoice = z.infer<typeof geminiVoiceSchema>;

/** A portrait that lies among the studio's files. */
export interface SavedBotFace {
  id: string;
  dataUrl: string;
  botId: string;
  /** With the bot's folder. */
  fileName: string;
  createdAt: number;
}

const appFileSchema = z.object({
  workspaceId: z.string(),
  botId: botIdSchema,
  htmlContent: z.string(),
  /** Without one, it is called after the bot. */
  fileNameOverride: z.string().regex(/^[\w-]+\.html$/, "This is no page's name.").optional(),
});

const packageSchema = z.object({ encryptedPayload: z.string() });

/** What a sealed package tells of its bot. The prompt stays sealed. */
export interface SealedBotAbout {
  botId: string;
  botName: string;
  icon: string;
  category: string;
  description: string;
  customFeatures: string[];
  trustedUrls: string[];
  author: string;
  facePresetId?: string | undefined;
  voiceProfile?: BotVoiceProfile | undefined;
}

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
  /** Has Gemini make a voice that stays in the owner's account there. The counts are for his bill. */
  createPersistentGeminiVoice(voice: NewGeminiVoice): Promise<Outcome<{ voiceId: string; model?: string; inputTokens?: number; outputTokens?: number }>>;
  purgeBotLocalFiles(botId: string): Promise<Outcome<{ deletedCount: number; deletedFiles: string[] }>>;
  /** Portraits that the owner has made or brought. */
  listSavedBotFaces(): Promise<Outcome<{ items: SavedBotFace[] }>>;
  deleteSavedBotFace(face: { id: string; fileName: string }): Promise<Outcome>;

  /** Writes a page of a bot's as a file, for programs that show pages of their own. */
  botWorkspaceWriteUi(page: z.infer<typeof appFileSchema>): Promise<Outcome<{ filePath: string }>>;

  /** Everything that bots keep. */
  readLocalBotDb(): Promise<Outcome<{ data: BotDbStore }>>;
  /** Takes what has changed; of two versions of an entry the newer one stays. */
  writeLocalBotDb(request: { data: Partial<BotDbChanges> }): Promise<Outcome>;

  /**
   * Closes a bot up, so that it can be used but not read. The secret stands with those of the settings, as "packageSecret": another
   * installation opens the package with the same one.
   */
  nativeSealDaravor(request: { plaintextJson: string }): Promise<Outcome<{ sealed: string }>>;
  nativeInspectDaravor(request: z.infer<typeof packageSchema>): Promise<Outcome<{ valid: boolean; metadata: SealedBotAbout }>>;
  /** A sealed bot's prompt, for the turn that it answers and nothing else. */
  openSealedBotPrompt(request: z.infer<typeof packageSchema>): Promise<Outcome<{ systemPrompt: string }>>;
}

export const botArguments: ArgumentSchemas<BotOperations> = {
  botMarketSave: z.tuple([z.record(z.string(), z.unknown())]),
  botMarketLoad: z.tuple([]),
  botAssetSaveDataUrl: z.tuple([imageSchema]),
  importOrCloneBotVoice: z.tuple([clipSchema]),
  createPersistentGeminiVoice: z.tuple([geminiVoiceSchema]),
  purgeBotLocalFiles: z.tuple([botIdSchema]),
  listSavedBotFaces: z.tuple([]),
  deleteSavedBotFace: z.tuple([z.object({ id: z.string(), fileName: z.string() })]),
  botWorkspaceWriteUi: z.tuple([appFileSchema]),
  readLocalBotDb: z.tuple([]),
  writeLocalBotDb: z.tuple([z.object({ data: botDbChangesSchema.partial() })]),
  nativeSealDaravor: z.tuple([z.object({ plaintextJson: z.string() })]),
  nativeInspectDaravor: z.tuple([packageSchema]),
  openSealedBotPrompt: z.tuple([packageSchema]),
};
