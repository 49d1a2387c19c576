import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import type { AtlasSectionAssignment } from "#common/operations/atlas-operations.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { countDone, type Checklist } from "#bots/manager/checklist.ts";
import { listPlatforms, type DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { botOfPlatform } from "#workbench/platforms/platform-persona.ts";

/** Somebody who can work on a part of the app: a bot of the studio, or a coding program beside it. */
export interface BotDockEntry {
  id: string;
  name: string;
  /** A program looks like a bot. */
  bot: BotRecord;
  autonomousChecklist: Checklist;
  /** A program outside, connected over MCP. */
  isExternalMcp: boolean;
  connected: boolean;
  /** Set for one that the owner can write to. */
  platformEntry?: DirectPlatform;
}

export function listDockEntries(bots: readonly BotRecord[], programs: readonly BridgeProgram[]): BotDockEntry[] {
  return [
    ...bots.map((bot) => (
      { id: bot.id, name: bot.name, bot, autonomousChecklist: bot.autonomousChecklist ?? [], isExternalMcp: false, connected: true }
    )),
    ...listPlatforms(programs).map((platformEntry) => (
      { id: platformEntry.id, name: platformEntry.name, bot: botOfPlatform(platformEntry), autonomousChecklist: [], isExternalMcp: true, connected: true, platformEntry }
    )),
  ];
}

/** In percent. Without a checklist nobody can tell how far the bot is. */
export function dockProgress({ autonomousChecklist }: BotDockEntry): number {
  return autonomousChecklist.length > 0 ? Math.round((countDone(autonomousChecklist) / autonomousChecklist.length) * 100) : 0;
}

export function assignmentsOf(entry: Pick<BotDockEntry, "id">, assignments: readonly AtlasSectionAssignment[]): AtlasSectionAssignment[] {
  return assignments.filter(({ botId }) => botId === entry.id);
}
