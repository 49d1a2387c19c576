/*
 * Passes market calls on to modules that are imported at the call, with the core put before the
 * caller's arguments. Publishing and sealed packages each have two operations that share an
 * import; only the permission to run system commands is set right here.
 */
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { MarketOperations } from "../bot-manager-types.ts";

/** They load when the owner goes to the market. */
export function createMarketOperations(core: BotManagerCore): MarketOperations {
  // A function rather than a promise, so that nothing loads when the operations are created.
  const publishing = () => import("../../market/market-publishing.ts");
  const packages = () => import("../../market/sealed-packages.ts");
  return {
    syncGlobalBotMarketFromCloud: async (...given) => (await import("../../market/market-sync.ts")).syncGlobalBotMarketFromCloud(core, ...given),
    publishBotToCloudMarket: async (...given) => (await publishing()).publishBotToCloudMarket(core, ...given),
    reviewBountySubmission: async (...given) => (await publishing()).reviewBountySubmission(core, ...given),
    exportBotAsSealedDaravor: async (...given) => (await packages()).exportBotAsSealedDaravor(core, ...given),
    importSealedDaravorPackage: async (...given) => (await packages()).importSealedDaravorPackage(core, ...given),
    async setBotSystemExecution(botId, isAllowed) {
      core.changeBot(botId, (bot) => ({ ...bot, allowSystemExecution: isAllowed }));
      await core.save();
    },
  };
}
