import { z } from "zod";
import { faceBundleSchema } from "#common/bots/face-bundle.ts";
import { withoutQuotes } from "#common/text/without-quotes.ts";
import { botVoiceProfileSchema } from "#common/voice/voice-profile.ts";
import { checklistStepSchema } from "./checklist.ts";

export const botRecordSchema = z.looseObject({
  id: z.string(),
  name: z.string(),
  /** One emoji. */
  icon: z.string().default("🤖"),
  badge: z.string().default(""),
  category: z.string().default("custom"),
  shortDescription: z.string().default(""),
  /** The chat persona that comes with the bot. */
  personalityId: z.string().optional(),
  systemPrompt: z.string().default(""),
  customFeatures: z.array(z.string()).default([]),
  trustedUrls: z.array(z.string()).default([]),
  /** Rules by which the bot checks its own work, one a line. */
  criticRules: z.string().optional(),
  /** A model has written into it after it had read something from outside. */
  hasReadOutside: z.literal(true).optional().catch(undefined),
  isOfficial: z.boolean().optional(),
  /** The owner lets the bot run system and browser tools. */
  allowSystemExecution: z.boolean().optional(),
  /** Made or upgraded here: its prompt is the owner's, no refresh replaces it. */
  isSelfProgrammed: z.boolean().optional(),
  pinnedToSidebar: z.boolean().optional(),
  /** It came with a skill pack, and leaves the rail with it. */
  isPinnedByPack: z.boolean().optional(),
  undockedSavedOnSystem: z.boolean().optional(),

  authorHandle: z.string().optional(),
  cloudAuthor: z.string().optional(),
  cloudPublished: z.boolean().optional(),
  cloudQualityScore: z.number().optional(),
  cloudInstallsCount: z.number().optional(),
  auditSummary: z.string().optional(),
  bountyStatus: z.enum(["none", "pending_review", "approved"]).optional(),
  hasMarketUpdate: z.boolean().optional(),
  marketUpdateReason: z.string().optional(),
  lastMarketRefreshAt: z.number().optional(),

  facePresetId: z.string().optional(),
  avatarDisplayMode: z.enum(["anime_live2d", "nano_expression_atlas", "3d_rig", "orb_3d", "vrm_3d"]).optional(),
  customAvatarUrl: z.string().optional(),
  customFrames: faceBundleSchema.optional(),
  customFacePrompt: z.string().optional(),
  voiceProfile: botVoiceProfileSchema.optional(),
  voiceIdOverride: z.string().optional(),

  /** The bot's working memory, its STATE.md. */
  stateMarkdown: z.string().optional(),
  /** The steps of its usual work, as it was taught. */
  routine: z.array(z.string()).optional().catch(undefined),
  /** Of the task that it has in hand. */
  autonomousChecklist: z.array(checklistStepSchema).optional(),
  /** Closeness to the owner, up to 100; 55 when missing. */
  affinityScore: z.number().optional(),
  hasUnreadAlert: z.boolean().optional(),
  alertReason: z.string().optional(),
  pendingSpokenAlert: z.string().optional(),
  /** The chat that belongs to the bot. */
  conversationId: z.string().optional(),
  activeGameProfileId: z.string().optional(),
  sealedDaravorBase64: z.string().optional(),
  /** Tells windows whose version of the record is the newest. */
  updatedAt: z.number().optional(),
});

/** One of the owner's bots. */
export type BotRecord = z.output<typeof botRecordSchema>;

/** Made here, or brought here in a sealed package. The others come with the studio or from the market. */
export function isOwnBot({ isOfficial, isSelfProgrammed, sealedDaravorBase64 }: BotRecord): boolean {
  return !isOfficial && (isSelfProgrammed === true || sealedDaravorBase64 !== undefined);
}

/** "🍵 Tea Bot" is called "Tea Bot", and has a sign of its own. Models also write a name in quotes. */
export function readBotName(quoted: string): { name: string; icon?: string | undefined } {
  const written = withoutQuotes(quoted);
  const sign = /^\s*(?:\p{Extended_Pictographic}|\p{Regional_Indicator})(?:[\p{Extended_Pictographic}\p{Regional_Indicator}\p{Emoji_Modifier}]|\u200d|\ufe0f)*(?=\s*[\p{L}\p{N}])/u;
  return { name: written.replace(sign, "").trim(), icon: sign.exec(written)?.[0].trim() };
}

/** Of two that are called alike, the owner means the one that he has made: a sealed one is its maker's. */
export function findNamesake(bots: readonly BotRecord[], name: string): BotRecord | undefined {
  const nameOf = (written: string) => readBotName(written).name.toLowerCase();
  const namesakes = bots.filter((bot) => nameOf(bot.name) === nameOf(name));
  return namesakes.find((bot) => isOwnBot(bot) && !bot.sealedDaravorBase64) ?? namesakes[0];
}
