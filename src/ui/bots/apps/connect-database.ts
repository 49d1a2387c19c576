import { changesShownPage, isOfPages } from "#bots/apps/own-page.ts";
import type { BotDbChangeEvent } from "#bots/database/bot-db-messages.ts";
import { recordEvent, stateEvent } from "#bots/database/bot-records-store.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { sharedBotId } from "#common/bots/bot-database.ts";
import { pastedIn } from "#conversation/session/others-words.ts";
import { pastesHere } from "#conversation/session/pastes-here.ts";

/** What an app may ask for by itself; all else needs its owner's hand. */
const dailyRequests = new Set([
  "DARAVOR_DB_UPSERT_RECORD", "DARAVOR_DB_DELETE_RECORD", "DARAVOR_DB_SET_STATE", "DARAVOR_POLL_WAN_TELEMETRY",
]);

interface DatabaseLink {
  answer(request: { type: string; localOnly?: unknown }, isOwners: () => Promise<boolean>): void;
  stop(): void;
}

interface ConnectedApp {
  workspaceId: string;
  botId: string;
  /** Told what others change in the app's data. */
  onChange: (change: BotDbChangeEvent) => void;
  /** The bot has written another page. */
  onPage: () => void;
  /** What the app wants to keep is too much, and its owner believes it saved. Told once. */
  onLost: () => void;
}

/** Lets one bot's app at what that bot keeps, and at nothing else. */
export function connectDatabase({ workspaceId, botId, onChange, onPage, onLost }: ConnectedApp): DatabaseLink {
  const from = {};
  let stop = () => {};
  let isStopped = false;
  let isLossTold = false;
  const follow = (change: BotDbChangeEvent): void => {
    // A copy from the cloud holds what all projects keep.
    if (change.type === "DARAVOR_DB_REMOTE_SYNC_APPLIED") {
      for (const event of [...change.remoteStates.map(stateEvent), ...change.remoteRecords.map(recordEvent)]) follow(event);
      return;
    }
    if (change.workspaceId !== workspaceId) return;
    if (change.botId !== botId && change.botId !== sharedBotId) return;
    if (!isOfPages(change)) onChange(change);
    else if (changesShownPage(change)) onPage();
  };
  const opening = openBotDatabase().then((database) => {
    if (!isStopped) stop = database.subscribe((change, changedBy) => changedBy !== from && follow(change));
    return database;
  });
  return {
    answer(request, isOwners) {
      // A click in a page can mean anything. That data may leave the device, its owner says in the studio.
      if (request.type === "DARAVOR_DB_SET_PRIVACY" && !request.localOnly) return;
      const hasReadOutside = holdsPastes(request);
      const run = () => void opening.then((database) => {
        if (database.handleIncomingBridgeMessage(request, { workspaceId, botId, from, hasReadOutside }) || isLossTold) return;
        isLossTold = true;
        onLost();
      });
      if (dailyRequests.has(request.type)) run();
      else void isOwners().then((isWanted) => isWanted && run());
    },
    stop() {
      isStopped = true;
      stop();
    },
  };
}

/** A letter that the owner has pasted there, the model reads as somebody else's. */
export function holdsPastes(request: object): boolean {
  return pastedIn(textsIn(request).join("\n"), pastesHere()).length > 0;
}

function textsIn(value: unknown): string[] {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(textsIn) : [];
}
