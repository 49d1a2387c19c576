// @vitest-environment happy-dom
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { BrandConfig } from "#settings/brand-config.ts";
import { startGateway, type Gateway } from "../../../tests/world/gateway/gateway-server.ts";
import { BotRecordsStore } from "./bot-records-store.ts";
import { CloudBackup } from "./cloud-backup.ts";

const minuteMs = 60_000;
const hourMs = 60 * minuteMs;
let gateway: Gateway;
let projects: { id: string; name: string; companyName?: string; path: string }[] = [];
// `vi.mock` is moved above the imports, but `projects` is read only when `getState` is called. So
// a test can put a new list in its place at any time.
vi.mock("#projects/hub/project-hub.ts", () => ({ projectHub: { getState: () => ({ projects }) } }));

beforeAll(async () => {
  gateway = await startGateway();
  // The address is known only once the gateway runs, so the getter is replaced here and not in a
  // mock of the module.
  vi.spyOn(BrandConfig, "activeCloudGatewayUrl", "get").mockReturnValue(gateway.address);
});
afterAll(() => gateway.close());
beforeEach(() => {
  localStorage.clear();
  gateway.requests = [];
  gateway.snapshots.clear();
  projects = [];
  // The date stands still until a test moves it, which makes exact times comparable. Other timers
  // stay real, because the requests go to a gateway that has really started.
  vi.useFakeTimers({ toFake: ["Date", "setTimeout", "clearTimeout"], now: new Date("2030-01-01") });
});
afterEach(() => void vi.useRealTimers());

/**
 * Store and backup need each other: the callback names `backup` before it exists, which works
 * because it first runs with a change. What the backup wants stored is dropped here, so a device
 * lives in memory only. All devices of a test share one `localStorage`, and with it the dirty mark
 * and the time of the last backup.
 */
function device() {
  const records = new BotRecordsStore((changes) => backup.noteChanges(changes));
  const backup: CloudBackup = new CloudBackup(records, () => {});
  return { records, backup };
}
const sent = () => gateway.requests.filter(({ call }) => call.startsWith("POST"));
/**
 * Null as long as nothing has set the mark, otherwise "true" or "false" as text.
 */
const dirty = () => localStorage.getItem("daravor_db_dirty_since_backup");

test("a backup goes out when one is due, and says why when none does", async () => {
  const { records, backup } = device();
  const startedAt = Date.now();
  expect(await backup.backupSnapshotToCloudR2("shop", true)).toEqual({ ok: true, backedUpAt: startedAt });
  // Each row leaves one reason only: the first two are dirty, so just the waiting time can stop
  // them, and the third has waited long enough but has nothing new. A skipped backup is still ok
  // and reports the earlier time, from which all rows count.
  for (const [afterMs, isManual, isDirty, skippedReason] of [
    [4 * minuteMs, true, true, "MANUAL_COOLDOWN_5M"],
    [23 * hourMs, false, true, "AUTO_COOLDOWN_24H"],
    [25 * hourMs, false, false, "NO_CHANGES_SINCE_LAST_BACKUP"],
  ] as const) {
    vi.setSystemTime(startedAt + afterMs);
    localStorage.setItem("daravor_db_dirty_since_backup", String(isDirty));
    expect(await backup.backupSnapshotToCloudR2("shop", isManual)).toEqual({ ok: true, backedUpAt: startedAt, skippedReason });
  }
  expect(sent()).toHaveLength(1);

  // The owner changes something while the copy is on its way.
  gateway.onRequest = () => void records.setState("shop", "tea", { isOpen: true });
  vi.setSystemTime(startedAt + 26 * hourMs);
  expect(await backup.backupSnapshotToCloudR2("shop", true)).toEqual({ ok: true, backedUpAt: Date.now() });
  // The backup succeeded, yet the mark has to stay: the change came after the copy was made, and
  // clearing the mark would keep it out of the next daily backup.
  expect(dirty()).toBe("true");
  gateway.onRequest = () => {};

  // 26 hours after the last backup that went out, so the automatic one is due again.
  vi.setSystemTime(startedAt + 52 * hourMs);
  gateway.next = { status: 503, body: { error: "busy" } };
  expect(await backup.backupSnapshotToCloudR2("shop")).toMatchObject({ ok: false, skippedReason: "HTTP_503" });
  await backup.restoreSnapshotFromCloudR2("shop");
  gateway.next = { status: 200, body: { skipped: true, reason: "QUOTA" } };
  expect(await backup.backupSnapshotToCloudR2("shop")).toMatchObject({ ok: true, skippedReason: "QUOTA" });
  // Neither the 503 nor a 200 that says "skipped" has stored the copy, so the changes still wait
  // for a backup.
  expect(dirty()).toBe("true");
});

test("a change arms the daily backup, unless its bot stays on this device", async () => {
  const { records } = device();
  records.setBotLocalOnly("shop", "diary", true);
  records.setState("shop", "diary", { mood: "private" });
  expect(dirty()).toBeNull();
  // Letting the bot's data out counts as a change by itself, since what it has kept so far now
  // belongs in a backup.
  records.setBotLocalOnly("shop", "diary", false);
  expect(dirty()).toBe("true");
  // Private again before any backup has run, so the diary must be missing from the copy. Its mood
  // is "private" too, and the search through the whole body below would find it.
  records.setBotLocalOnly("shop", "diary", true);
  // Secrets are known by the names of their fields, whether with a space, a plural, capitals or an
  // underscore, and the photo by its value. Only the note may go out.
  records.setState("shop", "tea", { photo: "data:image/png;base64,AA", "API key": "private", Passwords: ["private"], doorPin: "private", secret_key: "private", note: "kept" });
  vi.advanceTimersByTime(15_000);
  // Under fake timers `vi.waitFor` would move the fake clock on by itself. Real time lets the
  // request that has begun arrive.
  vi.useRealTimers();
  await vi.waitFor(() => expect(sent()).toHaveLength(1));
  const { body, headers } = sent()[0] as Gateway["requests"][number];
  // The copy is sent for the workspace "default" but holds the entry of "shop": one backup carries
  // more than its own workspace. Entries go out with `dirty` false, though `setState` marks them
  // true here.
  expect(body).toMatchObject({ manual: false, workspaceId: "default", snapshot: { uiStates: { "shop::tea": { state: { note: "kept" }, dirty: false } } } });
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
  // Two records, because a deleted one stays as an entry with `deleted` set and travels along.
  // Without it, another device could not learn of the deletion. The list below shows only the live
  // one.
  expect(await other.backup.restoreSnapshotFromCloudR2("shop")).toMatchObject({ ok: true, restoredStatesCount: 0, restoredRecordsCount: 2 });
  expect(other.records.listRecords("shop", "tea", "prices")).toMatchObject([{ id: "oolong", price: 9 }]);
  // The copy says false for the diary, but a true that stands here wins in the merge.
  expect(other.records.isBotLocalOnly("shop", "diary")).toBe(true);
  // A restore is told as one event with its counts, not entry by entry as in `takeOver`.
  expect(heard).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ type: "DARAVOR_DB_REMOTE_SYNC_APPLIED", pulledRecordsCount: 2 }), undefined);

  // What never left the first device stays there, when the second has changed the rest.
  one.records.upsertRecord("shop", "tea", "prices", { id: "oolong", photos: ["data:image/png;base64,AA"], login: { apiKey: "private" } });
  // Just long enough for the next manual backup. The second device has to wait as well, further
  // down, as both read the same `localStorage`.
  vi.advanceTimersByTime(5 * minuteMs);
  await one.backup.backupSnapshotToCloudR2("shop", true);
  await other.backup.restoreSnapshotFromCloudR2("shop");
  other.records.upsertRecord("shop", "tea", "prices", { id: "oolong", price: 11 });
  vi.advanceTimersByTime(5 * minuteMs);
  await other.backup.backupSnapshotToCloudR2("shop", true);
  await one.backup.restoreSnapshotFromCloudR2("shop");
  // The photo and the key were left out of the copy, and that must not look like deleting them.
  // The newer price is taken over field by field, and the rest stays.
  expect(one.records.listRecords("shop", "tea", "prices")).toMatchObject([{ price: 11, photos: ["data:image/png;base64,AA"], login: { apiKey: "private" } }]);

  gateway.next = { status: 200, body: { snapshot: { snapshot: { uiStates: {}, collections: {} } } } };
  expect(await other.backup.restoreSnapshotFromCloudR2("shop")).toMatchObject({ ok: true, restoredRecordsCount: 0 });
  gateway.next = { status: 403, body: { error: "Not yours." } };
  expect(await other.backup.restoreSnapshotFromCloudR2("shop")).toMatchObject({ ok: false, error: "Not yours." });
});

test("a new computer finds each company's data, though it has made the projects for itself", async () => {
  const project = (id: string, companyName: string, name = "Website") => ({ id, name, companyName, path: "" });
  const shown = (computer: ReturnType<typeof device>, id: string) => computer.records.listRecords(id, "tea", "prices").map(({ price }) => price);
  const old = device();
  projects = [project("proj_website_aaaa", "Tea"), project("proj_website_bbbb", "Cups"), project("proj_blog_cccc", "Tea", "Blog")];
  // The price is the project's index, so each value tells later which project it came from: 0 for
  // Tea's website, 1 for Cups', 2 for Tea's blog.
  for (const [index, { id }] of projects.entries()) old.records.upsertRecord(id, "tea", "prices", { id: "oolong", price: index });
  await old.backup.backupSnapshotToCloudR2("proj_website_bbbb", true);

  const next = device();
  projects = [project("proj_website_dddd", "Cups")];
  // Its first change would send a copy that has hardly anything in it.
  localStorage.removeItem("daravor_last_cloud_backup_ts");
  next.records.upsertRecord("proj_website_dddd", "tea", "prices", { id: "green", price: 7 });
  await next.backup.backupSnapshotToCloudR2("proj_website_dddd");
  // The automatic backup has first fetched what the cloud holds: price 1 from Cups' old website
  // stands beside the new 7. The ids differ, so company and name have to connect the two.
  expect(shown(next, "proj_website_dddd")).toEqual(expect.arrayContaining([1, 7]));
  projects.push(project("proj_website_eeee", "Tea"), project("proj_blog_ffff", "Tea", "Blog"));
  await next.backup.syncWithCloudD1("proj_blog_ffff");
  // Projects made later still find their data, and one sync fills both, not just the one it is
  // asked for. Both websites have the same name, and only the company keeps Tea's 0 apart from
  // Cups' 1.
  expect([shown(next, "proj_website_eeee"), shown(next, "proj_blog_ffff")]).toEqual([[0], [2]]);
});

// An empty company contradicts nothing, so the project's name is enough. Another company rules the
// match out, even under the same name.
test.each([["", [3]], ["Cups", []]])("a project whose company here is %j finds the data of Corner Tea's: %j", async (companyName, prices) => {
  const old = device();
  projects = [{ id: "proj_website_aaaa", name: "Website", companyName: "Corner Tea", path: "" }];
  old.records.upsertRecord("proj_website_aaaa", "tea", "prices", { id: "oolong", price: 3 });
  await old.backup.backupSnapshotToCloudR2("proj_website_aaaa", true);
  projects = [{ id: "proj_website_bbbb", name: "Website", companyName, path: "" }];
  const next = device();
  await next.backup.restoreSnapshotFromCloudR2("proj_website_bbbb");
  expect(next.records.listRecords("proj_website_bbbb", "tea", "prices").map(({ price }) => price)).toEqual(prices);
});

test("a copy of an earlier version goes to the only project that it can mean", async () => {
  // `from` shows where a state came from. `updatedAt` must be above 0, or the merge would pass the
  // entry over.
  const entry = (workspaceId: string) => ({ workspaceId, botId: "tea", updatedAt: 5, syncVersion: 1, dirty: false, state: { from: workspaceId } });
  const uiStates = Object.fromEntries(["proj_blog_aaaa", "proj_website_aaaa", "proj_website_bbbb"].map((id) => [`${id}::tea`, entry(id)]));
  projects = ["blog", "website"].map((name) => ({ id: `proj_${name}_zzzz`, name, path: "" }));
  const { backup, records } = device();
  gateway.next = { status: 200, body: { snapshot: { version: 1, uiStates, collections: {}, localOnlyPrivacyByKey: {} } } };
  await backup.restoreSnapshotFromCloudR2("proj_blog_zzzz");
  // The ids contain the names: one old blog fits the blog here, but two old websites fit the one
  // website. Nothing tells which is meant, so it stays empty rather than getting the wrong data.
  expect(projects.map(({ id }) => records.getState(id, "tea"))).toEqual([{ from: "proj_blog_aaaa" }, {}]);
});
