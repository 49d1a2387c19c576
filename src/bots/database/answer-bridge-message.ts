import { sharedBotId } from "#common/bots/bot-database.ts";
import { botDbBridgeMessageSchema } from "./bot-db-messages.ts";
import type { BotWorkspaceDatabase } from "./bot-workspace-database.ts";

/** Who sends a message. An app's page could name any bot: what its frame stands for counts. */
export interface BridgeSender {
  workspaceId?: string | undefined;
  botId?: string | undefined;
  /** Is told by `subscribe` with the changes that the message makes. */
  from?: object | undefined;
  /** It holds what others may have written. */
  hasReadOutside?: boolean | undefined;
}

/** Does what an app asks of the database. What isn't such a message is passed over. */
export function answerBridgeMessage(database: BotWorkspaceDatabase, data: unknown, { from, hasReadOutside, ...sender }: BridgeSender): void {
  const { data: message } = botDbBridgeMessageSchema.safeParse(data);
  if (!message) return;
  const workspaceId = sender.workspaceId ?? message.workspaceId ?? "";
  const botId = sender.botId ?? message.botId ?? "";
  switch (message.type) {
    case "DARAVOR_DB_UPSERT_RECORD":
      database.upsertRecord(workspaceId, message.shared ? sharedBotId : botId, message.collectionName, message.record, { from, hasReadOutside });
      return;
    case "DARAVOR_DB_DELETE_RECORD":
      database.deleteRecord(workspaceId, message.shared ? sharedBotId : botId, message.collectionName, message.recordId, { from });
      return;
    case "DARAVOR_DB_SET_STATE":
      database.setState(workspaceId, botId, message.patch, { from, hasReadOutside });
      return;
    case "DARAVOR_DB_SET_PRIVACY":
      database.setBotLocalOnly(workspaceId, botId, message.localOnly);
      return;
    case "DARAVOR_DB_SYNC_NOW":
    case "DARAVOR_DB_BACKUP_NOW":
      void database.backup.backupSnapshotToCloudR2(workspaceId || undefined, true);
      return;
    case "DARAVOR_DB_RESTORE_BACKUP":
      void database.backup.restoreSnapshotFromCloudR2(workspaceId || undefined);
      return;
    case "DARAVOR_POLL_WAN_TELEMETRY":
      void database.wan.pollAndBroadcastHostWanTelemetry();
      return;
    case "DARAVOR_SET_CELLULAR_RELAY":
      void database.wan.handleCellularRelayToggle(message.enable);
      return;
  }
}
