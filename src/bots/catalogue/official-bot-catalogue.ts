import { BrandConfig } from "#settings/brand-config.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { businessBots } from "./official-business-bots.ts";
import { liveBots } from "./official-live-bots.ts";

/** Whose bots come with the studio. */
export const studiosHandle = "vyra_official";

/** Of the setup's choices; they look like bot ids but never are a market bot's. */
export const onboardingTemplateIds: ReadonlySet<string> = new Set([
  "executive_vault_pro", "creative_writer_story_bible", "concept_art_visual_studio", "socratic_study_tutor",
  "family_grocery_organizer", "field_service_quote_payroll", "ai_receptionist_closer", "zerudoravoz_dev_qa",
  "autonomous_coder_vesk", "smart_home_tv_watch", "ps5_gaming_copilot", "game_trade_merchant",
]);

/** Stands in wherever a bot is needed and no other fits. */
export const cofounderBot: BotRecord = {
  id: "vyra_cofounder",
  name: "Vyra Bot (Orsela)",
  icon: "✨",
  badge: "Co-Founder",
  category: "companion",
  shortDescription: "Thinks along with you, keeps track of your projects and gets things done in the browser.",
  personalityId: "witty_cofounder",
  systemPrompt:
    "You are Orsela, the owner's co-founder. Think along: name the next useful step, say plainly when a plan has a hole, and keep promises that were made earlier in view. Do the work yourself where your tools reach, and ask only for what the owner alone can decide.",
  customFeatures: ["Plan the day and the week", "Carry out tasks in the browser", "Weigh decisions before you commit"],
  trustedUrls: [],
  facePresetId: "orsela_cyber",
  pinnedToSidebar: true,
};

/** Who answers in the chats of a bot. Once that is deleted, none of the owner's others gets to know what he says there. */
export function botOrCofounder(bots: readonly BotRecord[], botId: string): BotRecord | undefined {
  return bots.find(({ id }) => id === botId) ?? bots.find(({ id }) => id === cofounderBot.id);
}

/** The studio's own assistant: the active bot at the first start. */
const studioBot: BotRecord = {
  id: "vyra_studio_ide",
  name: BrandConfig.assistantName,
  icon: "💠",
  badge: "Studio Assistant",
  category: "coding",
  shortDescription: "Designs, codes and automates with you in the studio.",
  systemPrompt:
    "You are the studio's own assistant. Help the owner to design, build and automate: read what is there before you change it, work in small steps that can be checked, and show the result.",
  customFeatures: ["Plan and build software", "Review code and designs", "Automate work in the browser"],
  trustedUrls: [],
  facePresetId: "vyra_orb",
  pinnedToSidebar: true,
};

export const defaultStudioBotId = studioBot.id;

/** The built-in bots, as they are when nobody has changed them. */
export const officialBotCatalogue: readonly BotRecord[] = [cofounderBot, studioBot, ...businessBots, ...liveBots];

export function officialBots(): BotRecord[] {
  return officialBotCatalogue.map((bot) => ({
    ...bot, isOfficial: true, allowSystemExecution: true, authorHandle: studiosHandle,
  }));
}
