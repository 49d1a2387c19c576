import { botManager } from "#bots/manager/bot-manager.ts";
import { listPinnedBots } from "#bots/market/list-pinned-bots.ts";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import { platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { listDockEntries, type BotDockEntry } from "./bot-dock-entry.ts";

/** All who can work on the app: the bots at hand, those that have a section already, and the coding programs that are there. */
export function useDockEntries(): BotDockEntry[] {
  const busyIds = useServiceState(appAtlas, ({ assignments }) => assignments.map(({ botId }) => botId));
  const bots = useServiceState(botManager, (state) => {
    const pinned = listPinnedBots(state);
    return [...pinned, ...state.bots.filter((bot) => !pinned.includes(bot) && busyIds.includes(bot.id))];
  });
  useServiceState(platformPersonaStore);
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  return listDockEntries(bots, programs);
}
