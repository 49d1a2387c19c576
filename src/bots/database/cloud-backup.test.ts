// @vitest-environment happy-dom
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { BrandConfig } from "#settings/brand-config.ts";
import { startGateway, type Gateway } from "../../../tests/world/gateway/gateway-server.ts";
import { BotRecordsStore } from "./bot-records-store.ts";
import { CloudBackup } from "./cloud-backup.ts";

const minuteMs = 60_000;
const hourMs = 60 * minuteMs;
let gateway: Gateway;

beforeAll(async () => {
  gateway = await startGateway();
  vi.spyOn(BrandConfig, "activeCloudGatewayUrl", "get").mockReturnValue(gateway.address);
});
afterAll(() => gateway.close());
beforeEach(() => {
  localStorage.clear();
  gateway.requests = [];
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: new Date("2030-01-01") });
});
afterEach(() => void vi.useRealTimers());

function device() {
  const records = new BotRecordsStore((changes) => backup.noteChanges(changes));
  const backup: CloudBackup = new CloudBackup(records, () => {});
  return { records, backup };
}
const dirty = () => localStorage.getItem("daravor_db_dirty_since_backup");

test("a backup goes out when one is due, and says why when none does", async () => {
  const { records, backup } = device();
  const startedAt = Date.now();
  expect(await backup.backupSnapshotToCloudR2("shop", true)).toEqual({ ok: true, backedUpAt: startedAt });
  for (const [afterMs, isManual, isDirty, skippedReason] of [
    [4 * minuteMs, true, true, "MANUAL_COOLDOWN_5M"],
    [23 * hourMs, false, true, "AUTO_COOLDOWN_24H"],
    [25 * hourMs, false, false, "NO_CHANGES_SINCE_LAST_BACKUP"],
  ] as const) {
    vi.setSystemTime(startedAt + afterMs);
    localStorage.setItem("daravor_db_dirty_since_backup", String(isDirty));
    expect(await backup.backupSnapshotToCloudR2("shop", isManual)).toEqual({ ok: true, backedUpAt: startedAt, skippedReason });
  }
  expect(gateway.requests).toHaveLength(1);

  // The owner changes something while the copy is on its way.
  gateway.onRequest = () => void records.setState("shop", "tea", { isOpen: true });
  vi.setSystemTime(startedAt + 26 * hourMs);
  expect(await backup.backupSnapshotToCloudR2("shop", true)).toEqual({ ok: true, backedUpAt: Date.now() });
  expect(dirty()).toBe("true");
  gateway.onRequest = () => {};

  vi.setSystemTime(startedAt + 52 * hourMs);
  gateway.next = { status: 503, body: { error: "busy" } };
  expect(await backup.backupSnapshotToCloudR2("shop")).toMatchObject({ ok: false, skippedReason: "HTTP_503" });
  gateway.next = { status: 200, body: { skipped: true, reason: "QUOTA" } };
  expect(await backup.backupSnapshotToCloudR2("shop")).toMatchObject({ ok: true, skippedReason: "QUOTA" });
  expect(dirty()).toBe("true");
});

test("a change arms the daily backup, unless its bot stays on this device", async () => {
  const { records } = device();
  records.setBotLocalOnly("shop", "diary", true);
  records.setState("shop", "diary", { mood: "private" });
  expect(dirty()).toBeNull();
  records.setBotLocalOnly("shop", "diary", false);
  expect(dirty()).toBe("true");
  records.setBotLocalOnly("shop", "diary", true);
  records.setState("shop", "tea", { photo: "data:image/png;base64,AA", "API key": "private", Passwords: ["private"], doorPin: "private", secret_key: "private", note: "kept" });
  vi.advanceTimersByTime(15_000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(gateway.requests).toHaveLength(1));
  const { body, headers } = gateway.requests[0] as Gateway["requests"][number];
  expect(body).toMatchObject({ manual: false, workspaceId: "shop", snapshot: { uiStates: { "shop::tea": { state: { note: "kept" }, dirty: false } } } });
  expect(JSON.stringify(body)).not.toMatch(/private|data:image/);
  expect(headers["x-user-email"]).toMatch(/^guest-dev_\w+@guest\.invalid$/);
});

test("another device gets what is newer, and goes on keeping to itself what it did", async () => {
  const one = device();
  one.records.upsertRecord("shop", "tea", "prices", { id: "oolong", price: 9 });
  one.records.upsertRecord("shop", "tea", "prices", { id: "gone" });
  one.records.deleteRecord("shop", "tea", "prices", "gone");
  one.records.setBotLocalOnly("shop", "diary", false);
  await one.backup.backupSnapshotToCloudR2("shop", true);

  const other = device();
  other.records.setBotLocalOnly("shop", "diary", true);
  const heard = vi.fn();
  other.records.subscribe(heard);
  expect(await other.backup.restoreSnapshotFromCloudR2("shop")).toMatchObject({ ok: true, restoredStatesCount: 0, restoredRecordsCount: 2 });
  expect(other.records.listRecords("shop", "tea", "prices")).toMatchObject([{ id: "oolong", price: 9 }]);
  expect(other.records.isBotLocalOnly("shop", "diary")).toBe(true);
  expect(heard).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type: "DARAVOR_DB_REMOTE_SYNC_APPLIED", pulledRecordsCount: 2 }), undefined);

  // What never left the first device stays there, when the second has changed the rest.
  one.records.upsertRecord("shop", "tea", "prices", { id: "oolong", photos: ["data:image/png;base64,AA"], login: { apiKey: "private" } });
  vi.advanceTimersByTime(5 * minuteMs);
  await one.backup.backupSnapshotToCloudR2("shop", true);
  await other.backup.restoreSnapshotFromCloudR2("shop");
  other.records.upsertRecord("shop", "tea", "prices", { id: "oolong", price: 11 });
  vi.advanceTimersByTime(5 * minuteMs);
  await other.backup.backupSnapshotToCloudR2("shop", true);
  await one.backup.restoreSnapshotFromCloudR2("shop");
  expect(one.records.listRecords("shop", "tea", "prices")).toMatchObject([{ price: 11, photos: ["data:image/png;base64,AA"], login: { apiKey: "private" } }]);

  gateway.next = { status: 200, body: { snapshot: { snapshot: { uiStates: {}, collections: {} } } } };
  expect(await other.backup.restoreSnapshotFromCloudR2("shop")).toMatchObject({ ok: true, restoredRecordsCount: 0 });
  gateway.next = { status: 403, body: { error: "Not yours." } };
  expect(await other.backup.restoreSnapshotFromCloudR2("shop")).toMatchObject({ ok: false, error: "Not yours." });
});

test("each project gets what other devices have changed in it, however soon after another", async () => {
  const one = device();
  one.records.upsertRecord("shop", "tea", "prices", { id: "oolong", price: 9 });
  await one.backup.backupSnapshotToCloudR2("shop", true);
  const other = device();
  gateway.requests = [];
  for (const workspaceId of ["default", "shop", "shop"]) await other.backup.syncWithCloudD1(workspaceId);
  expect(other.records.listRecords("shop", "tea", "prices")).toMatchObject([{ price: 9 }]);
  expect(gateway.requests.filter(({ call }) => call.startsWith("GET"))).toHaveLength(2);
});
