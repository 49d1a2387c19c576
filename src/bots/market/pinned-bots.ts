/*
 * Pins bots to the sidebar and unpins them as starters, experience modes and skill packs come and
 * go. Two tables turn the names of modes and packs into bot ids. A pin that a pack brings is
 * marked with isPinnedByPack, so that a later sync takes back just those whose pack is gone.
 * Changes go bot by bot into the shared core, and each pin operation ends with one save.
 */
import { onboardingTemplateIds } from "../catalogue/official-bot-catalogue.ts";
import type { BotManagerCore } from "../manager/bot-manager-core.ts";
import type { PinOperations } from "../manager/bot-manager-types.ts";
import type { BotRecord } from "../manager/bot-records.ts";

const botsOfModes: Readonly<Record<string, readonly string[]>> = {
  companion: ["vyra_cofounder"],
  business_operator: ["official-field-service-estimator"],
  developer_architect: ["official-autonomous-playwright-qa-tester"],
};
const botsOfPacks: Readonly<Record<string, readonly string[]>> = {
  gaming_arpg_pack: ["official-ps5-arpg-combat-copilot", "official-ingame-trade-sniper-merchant"],
};

const businessBotIds = ["official-field-service-estimator", "official-ai-receptionist-dispatcher"];
const businessWords = /business|field-service|jobber|payroll|telnyx|shopify|tcg|vin|freight/i;

/**
 * The words may stand anywhere in id or name, in either case: official-auto-vin-parts-hunter
 * counts because of "vin".
 */
function isBusinessBot({ id, name, category }: BotRecord): boolean {
  return businessBotIds.includes(id) || category === "receptionist" || businessWords.test(`${id} ${name}`);
}

export function createPinOperations(core: BotManagerCore): PinOperations {
  const change = (isMeant: (bot: BotRecord) => boolean, fields: Partial<BotRecord>) => {
    for (const { id } of core.getState().bots.filter(isMeant)) core.changeBot(id, (bot) => ({ ...bot, ...fields }));
  };

  async function pin(botIds: readonly string[], packs: readonly string[]): Promise<void> {
    const ofPacks = botsOf(botsOfPacks, packs);
    // The bots asked for by id go first. One that a pack names too is then pinned already, gets no
    // pack mark, and so outlasts the pack.
    change(({ id, pinnedToSidebar }) => botIds.includes(id) && !pinnedToSidebar, { pinnedToSidebar: true });
    change(({ id, pinnedToSidebar }) => ofPacks.includes(id) && !pinnedToSidebar, { pinnedToSidebar: true, isPinnedByPack: true });
    await core.save();
  }

  return {
    hasBusinessScaffoldActive() {
      // The active bot counts even when it isn't pinned.
      const { bots, activeBotId } = core.getState();
      return bots.some((bot) => (bot.pinnedToSidebar || bot.id === activeBotId) && isBusinessBot(bot));
    },

    pinStarterBotIds: (botIds, packs = []) => pin(botIds.filter((id) => !onboardingTemplateIds.has(id)), packs),

    async syncPinnedBotsForExperienceModes(modes, packs) {
      const staying = botsOf(botsOfPacks, packs);
      // What the owner pinned himself stays.
      change((bot) => bot.isPinnedByPack === true && !staying.includes(bot.id), { pinnedToSidebar: false, isPinnedByPack: undefined });
      const ofModes = botsOf(botsOfModes, modes);
      // Nor does what he took off the list come back with a pack.
      await pin(ofModes.filter((id) => !core.find(id)?.undockedSavedOnSystem), packs);
    },
  };
}

/**
 * A name that the table doesn't list adds no bots, and no error.
 */
function botsOf(table: Readonly<Record<string, readonly string[]>>, names: readonly string[]): string[] {
  return names.flatMap((name) => table[name] ?? []);
}
