import type { BotManagerState } from "../manager/bot-manager-types.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { cofounderBot } from "../catalogue/official-bot-catalogue.ts";

interface ListOptions {
  /** Also shows the active bot when it isn't pinned, and never nothing. */
  includeActiveFallback?: boolean;
  /**
   * 0, as by default, means no limit.
   */
  maxCount?: number;
}

/** The bots of the left rail. */
export function listPinnedBots(
  { bots, activeBotId }: Pick<BotManagerState, "bots" | "activeBotId">,
  { includeActiveFallback = true, maxCount = 0 }: ListOptions = {},
): BotRecord[] {
  // A new array, so the unshift and push below don't touch the state's own list.
  const pinned = bots.filter((bot) => bot.pinnedToSidebar);
  if (includeActiveFallback) {
    const active = bots.find(({ id }) => id === activeBotId);
    if (active && !pinned.includes(active)) pinned.unshift(active);
    const standIn = bots.find(({ id }) => id === cofounderBot.id) ?? bots[0];
    if (pinned.length === 0 && standIn) pinned.push(standIn);
  }
  // Cut last, so an active bot put in front takes one of the places.
  return maxCount > 0 ? pinned.slice(0, maxCount) : pinned;
}
