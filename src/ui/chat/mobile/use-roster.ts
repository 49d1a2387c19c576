/*
 * Joins bot records with their progress into rows for a list. Normally progress is worked out from
 * each bot's checklist; on a paired phone it is taken as the computer reports it, and matched to
 * the local records by id.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { rosterEntryOf } from "#bots/manager/roster-progress.ts";
import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

type RosterRow = ReturnType<typeof rosterEntryOf> & { bot: BotRecord; isActive: boolean };

/** The owner's bots in their order, and what each does; on a phone, those of its computer. */
export function useRoster(): RosterRow[] {
  const { bots, activeBotId } = useServiceState(botManager, (state) => ({ bots: state.bots, activeBotId: state.activeBotId }));
  const atHome = useServiceState(homeMission, ({ mission }) => mission?.bots);
  // A phone falls back to its own bots as long as the computer has reported none.
  if (!isPairedPhone() || !atHome) return bots.map((bot) => ({ bot, isActive: bot.id === activeBotId, ...rosterEntryOf(bot.autonomousChecklist, bot.id === activeBotId) }));
  return atHome.flatMap(({ id, step, percent, isWorking }) => {
    const bot = bots.find((known) => known.id === id);
    // A row needs a local record, so a reported bot that is unknown here is left out.
    return bot ? [{ bot, isActive: id === activeBotId, step, percent, isWorking }] : [];
  });
}
