// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, test, vi } from "vitest";
import { sharedBotId } from "#common/bots/bot-database.ts";
import type { PhoneBridge } from "#platform/phone/phone-bridge.ts";
import { BotWorkspaceDatabase } from "./bot-workspace-database.ts";

const database = new BotWorkspaceDatabase();
/**
 * Workspace and bot, spread into `listRecords` below. What the phone tells is kept under this
 * pair, though the message that asks for it names neither.
 */
const networkBot = ["default", "official-multiwan-qos-bonding-architect"] as const;

test("an app changes what its own bot keeps, and hears of it only from others", () => {
  const app = {};
  const heard = vi.fn();
  // The database hands back the very object that came as `from`, so identity tells an app's own
  // changes from those of others.
  database.subscribe((event, from) => from !== app && heard(event));
  const ask = (message: object) => database.handleIncomingBridgeMessage(message, { workspaceId: "shop", botId: "tea", from: app });
  // The message names "bank", but the sender's "tea" wins: the price lands with "tea", and "bank"
  // stays empty.
  ask({ type: "DARAVOR_DB_UPSERT_RECORD", collectionName: "prices", record: { id: "oolong" }, botId: "bank" });
  ask({ type: "DARAVOR_DB_UPSERT_RECORD", collectionName: "clients", record: { id: 7 }, shared: true });
  // State has no shared form. The schema drops `shared` here, so the patch goes to the bot's own
  // state.
  ask({ type: "DARAVOR_DB_SET_STATE", patch: { isOpen: true }, shared: true });
  // The number 7 becomes the text "7" on its way in and still meets the record. The deleted entry
  // remains, but only `includeDeleted` shows it.
  ask({ type: "DARAVOR_DB_DELETE_RECORD", collectionName: "clients", recordId: 7, shared: true });
  // None of these may throw or change anything. All but the last fail the schema; that one passes
  // it, yet JSON can't hold a bigint.
  for (const useless of [
    { type: "DARAVOR_DB_UPSERT_RECORD", collectionName: "prices" }, { type: "DARAVOR_DB_SET_PRIVACY", localOnly: "yes" },
    { type: "daravor_db_set_state", patch: { isOpen: false } }, null, "DARAVOR_DB_SET_STATE", { type: "DARAVOR_DB_SET_STATE", patch: { huge: 1n } },
  ]) ask(useless as object);
  expect(heard).not.toHaveBeenCalled();
  expect(database.getBotSnapshotForUi("shop", "tea")).toEqual({
    uiState: { isOpen: true }, collections: { prices: [expect.objectContaining({ id: "oolong" })] }, sharedCollections: {},
    localOnlyPrivacy: false, lastCloudSyncAt: 0,
  });
  expect(database.listRecords("shop", sharedBotId, "clients", { includeDeleted: true })).toHaveLength(1);
  expect(database.listRecords("shop", "bank", "prices")).toEqual([]);
});

test("the phone's relay is switched, and stands among the records where it has an address", async () => {
  // The mock reads this variable at each call, so a later assignment changes what the phone
  // answers.
  let status: object = { wifiIp: "192.168.1.20", relayActive: true };
  const phone: PhoneBridge = {
    startCellularRelayNode: vi.fn(() => JSON.stringify(status)),
    stopCellularRelayNode: () => "no JSON",
    getNetworkTrunkSpecJson: () => '{"activeMtu":1500}',
  };
  window.VyraAndroidBridge = phone;
  database.handleIncomingBridgeMessage({ type: "DARAVOR_SET_CELLULAR_RELAY", enable: true });
  expect(phone.startCellularRelayNode).toHaveBeenCalledWith(false);
  // The message handler doesn't wait for the phone, hence the polling. The two calls below are
  // awaited themselves.
  await vi.waitFor(() => expect(database.listRecords(...networkBot, "wan_telemetry")).toMatchObject([{ activeMtu: 1500 }]));
  status = { wifiIp: "127.0.0.1" };
  await database.wan.handleCellularRelayToggle(true);
  await database.wan.handleCellularRelayToggle(false);
  // The list must have exactly one node: neither the loopback address nor the unreadable answer to
  // switching off adds another.
  expect(database.listRecords(...networkBot, "wan_relay_nodes")).toMatchObject([
    { id: "relay_192_168_1_20", relayPort: 8899, cellularMtu: 1420, deviceModel: "Android 5G Node", relayActive: true, cellularConnected: false },
  ]);
});
