/*
 * Works out what a bot's own window shows and opens that window. An id is looked up among the
 * installed bots first, then in the official catalogue, and an id found in neither still gets a
 * plain descriptor. Opening goes through the same lookup, so that the address and the window's
 * name carry the id as the bot itself spells it.
 */
import { cofounderBot, officialBotCatalogue } from "#bots/catalogue/official-bot-catalogue.ts";
import { knownBots } from "#bots/manager/known-bots.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { partitionOfBot } from "#common/bots/bot-partition.ts";
import { openStudioWindow } from "#platform/windows/open-studio-window.ts";

/** What stands on a bot's own window, and which cookies its browser has. */
interface BotWorkspaceDescriptor {
  agentId: string;
  title: string;
  subtitle: string;
  defaultEmoji: string;
  accentColor: string;
  browserPartition: string;
  defaultWorkspaceTitle: string;
  /** Of a bot that is installed. */
  botBlueprint?: BotRecord;
}

const accentColor = "#FDE68A";

export function getBotWorkspaceDescriptor(agentId = ""): BotWorkspaceDescriptor {
  // Undefined, empty and blank ids all end up at the cofounder bot.
  const id = agentId.trim() || cofounderBot.id;
  const installed = findBot(knownBots.getState().bots, id);
  if (installed) return { ...describeBot(installed), botBlueprint: installed };
  const official = findBot(officialBotCatalogue, id);
  if (official) return describeBot(official);
  return {
    agentId: id,
    title: `Bot Workspace — ${id}`,
    subtitle: "Dedicated Multi-Monitor Bot Workspace",
    defaultEmoji: "🤖",
    accentColor,
    browserPartition: partitionOfBot(id),
    defaultWorkspaceTitle: "Bot Workspace App",
  };
}

/** Opens the bot's own window, or brings it to the front. A browser that keeps it shut says so itself. */
export function openBotWorkspacePopout(botId: string, { forceNewWindow = false } = {}): void {
  const { agentId } = getBotWorkspaceDescriptor(botId);
  // A steady name lets a later call find the same window again. The time makes the name a new one,
  // so "baker & co" opened with forceNewWindow gets a window beside the first.
  const name = `vyra_popout_${agentId}${forceNewWindow ? `_${Date.now()}` : ""}`;
  openStudioWindow(`popout=${encodeURIComponent(agentId)}`, name, { width: 1360, height: 860 });
}

function findBot(bots: readonly BotRecord[], id: string): BotRecord | undefined {
  // The first bot in the list that fits wins, even if a later one has exactly the same letters.
  return bots.find((bot) => bot.id === id || bot.id.toLowerCase() === id.toLowerCase());
}

function describeBot({ id, name, shortDescription, badge, icon }: BotRecord): BotWorkspaceDescriptor {
  return {
    agentId: id,
    title: name,
    subtitle: shortDescription || badge || "Dedicated Bot Workspace",
    defaultEmoji: icon || "🤖",
    accentColor,
    browserPartition: partitionOfBot(id),
    defaultWorkspaceTitle: `${name} App`,
  };
}
