/*
 * Brings bots up to date from the market, the synced records and the built-in catalogue, in that
 * order, and saves them. Failures of the network are swallowed, so the catalogue's part goes ahead
 * offline. Refreshing one bot reports on it; refreshing all covers the pinned ones and returns
 * their number.
 */
import { isCloudGatewayConnected } from "#settings/brand-config.ts";
import { openBotDatabase } from "../../database/open-bot-database.ts";
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { BotManager, RefreshOperations } from "../bot-manager-types.ts";
import type { BotRecord } from "../bot-records.ts";
import { officialBotCatalogue } from "../../catalogue/official-bot-catalogue.ts";
import { joinUnique } from "../join-unique.ts";

export function createRefreshOperations(core: BotManagerCore, manager: BotManager): RefreshOperations {
  return {
    async refreshBotFromMarket(botId, reloadsApp = true) {
      // A failed sync counts as no listings, which the summary takes up below.
      const listings = await manager.syncGlobalBotMarketFromCloud({ applyImmediatelyForBotId: botId }).catch(() => 0);
      await syncRecords().catch(() => {});
      // The function gets the record as it is after both syncs. The trusted addresses are joined
      // for a published bot too, though refreshed leaves its other catalogue fields alone.
      core.changeBot(botId, (bot) => {
        const official = officialVersionOf(bot);
        return { ...refreshed(bot), trustedUrls: joinUnique(official?.trustedUrls, bot.trustedUrls) };
      });
      await core.save();
      const bot = core.find(botId);
      if (!bot) return { ok: false, bot, summary: "Bot not found." };
      if (reloadsApp) await manager.openBotWorkspaceUi(botId);
      // No listings point to a silent market only while the gateway is connected; without it, none
      // are expected.
      const isMarketThere = listings > 0 || !isCloudGatewayConnected();
      if (!isMarketThere) return { ok: true, bot, summary: `The bot market doesn't answer. ${bot.name} is as it was.` };
      return { ok: true, bot, summary: reloadsApp ? `Refreshed ${bot.name} from Bot Market & reloaded its Docked Web App UI!` : `${bot.name} is up to date.` };
    },

    async refreshAllPinnedBotsFromMarket() {
      // Here the records are synced only if the market has answered; one catch covers both.
      await manager.syncGlobalBotMarketFromCloud({ applyImmediatelyForBotId: "__ALL__" })
        .then(() => syncRecords())
        .catch(() => {});
      const pinned = core.getState().bots.filter((bot) => bot.pinnedToSidebar);
      for (const { id } of pinned) core.changeBot(id, refreshed);
      await core.save();
      const active = manager.getActiveBot();
      // Not awaited, so the count is returned without waiting for the app to open.
      if (active) void manager.openBotWorkspaceUi(active.id);
      return pinned.length;
    },
  };
}

/**
 * Errors are left to the callers, both of which go on without the sync.
 */
async function syncRecords(): Promise<void> {
  const { backup } = await openBotDatabase();
  await backup.syncWithCloudD1("default");
}

function officialVersionOf({ id }: BotRecord): BotRecord | undefined {
  return officialBotCatalogue.find((official) => official.id === id);
}

/** The catalogue's present version, with what the owner has added to the bot. What the market has for it is newer. */
function refreshed(bot: BotRecord): BotRecord {
  // For a published bot, or one the catalogue doesn't have, only the update marks and the time of
  // refresh change. Otherwise the catalogue's texts win, except for the prompt of a
  // self-programmed bot, and its features come before the bot's own.
  const official = bot.cloudPublished ? undefined : officialVersionOf(bot);
  return {
    ...bot,
    ...(official && {
      name: official.name,
      icon: official.icon,
      badge: official.badge,
      shortDescription: official.shortDescription,
      systemPrompt: bot.isSelfProgrammed ? bot.systemPrompt : official.systemPrompt,
      customFeatures: joinUnique(official.customFeatures, bot.customFeatures),
    }),
    hasMarketUpdate: false,
    marketUpdateReason: undefined,
    lastMarketRefreshAt: Date.now(),
  };
}
