import type { BotWorkspaceDatabase } from "#bots/database/bot-workspace-database.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { sharedBotId } from "#common/bots/bot-database.ts";

/** What an app may ask for by itself; all else needs its owner's hand. */
const dailyRequests = new Set([
  "DARAVOR_DB_UPSERT_RECORD", "DARAVOR_DB_DELETE_RECORD", "DARAVOR_DB_SET_STATE", "DARAVOR_POLL_WAN_TELEMETRY",
]);

interface DatabaseLink {
  answer(request: { type: string }, isOwners: boolean): void;
  stop(): void;
}

/** Lets one bot's app at what that bot keeps, and tells it what others change there. */
export function connectDatabase({ workspaceId, botId }: { workspaceId: string; botId: string }, tell: (change: object) => void): DatabaseLink {
  const from = {};
  let stop = () => {};
  let isStopped = false;
  const opening: Promise<BotWorkspaceDatabase> = openBotDatabase().then((database) => {
    if (isStopped) return database;
    stop = database.subscribe((change, changedBy) => {
      if (changedBy === from || !("botId" in change) || change.workspaceId !== workspaceId) return;
      if (change.botId === botId || change.botId === sharedBotId) tell(change);
    });
    return database;
  });
  return {
    answer(request, isOwners) {
      if (!isOwners && !dailyRequests.has(request.type)) return;
      void opening.then((database) => database.handleIncomingBridgeMessage(request, { workspaceId, botId, from }));
    },
    stop() {
      isStopped = true;
      stop();
    },
  };
}
