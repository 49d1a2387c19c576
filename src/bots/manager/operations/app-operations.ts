/*
 * Opens the bots' workspace apps through a builder that is imported on demand. Each call goes
 * through load, which gives the builder its way to look up bots before anything is asked of it.
 */
import type { BotManagerCore } from "../bot-manager-core.ts";
import type { BotAppOperations } from "../bot-manager-types.ts";

/** What builds the apps loads with the first of them. */
export function createAppOperations(core: BotManagerCore): BotAppOperations {
  const load = async () => {
    const { botWorkspaceAppBuilder } = await import("../../apps/workspace-app-builder.ts");
    botWorkspaceAppBuilder.registerBotLookup((botId) => core.find(botId));
    return botWorkspaceAppBuilder;
  };
  return {
    async openBotWorkspaceUi(botId, request) {
      const bot = core.find(botId);
      // An unknown bot gets null without loading the builder.
      return bot ? (await load()).openOrUpdateBotWorkspaceUi({ ...request, bot }) : null;
    },
    openObsLiveOverlay: async () => (await load()).openObsLiveOverlayInBrowser(),
    getWorkspaceHtmlForUrl: async (url, isForced) => (await load()).getWorkspaceHtmlForUrl(url, isForced),
  };
}
