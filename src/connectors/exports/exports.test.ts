// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it } from "vitest";
import type { SchemaApiAnswer, SchemaApiRequest } from "#common/operations/connector-operations.ts";
import { localDay } from "#common/text/local-day.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { setConnected } from "../catalogue/connections.ts";
import { activeWorkspaceId } from "../official-api/workspace.ts";
import { executePluginToolCall, rangeIn } from "./execute-plugin-tool.ts";

// Connections are kept in this storage, so one made by a test would still hold in the next.
beforeEach(() => localStorage.clear());
// The bridge is shared by the whole module and would otherwise outlast its test.
afterEach(() => setShellBridge(null));

/** Services that answer, and a place for files. */
async function run(toolName: string, service: string, answer: (call: string, payload: SchemaApiRequest["payload"]) => unknown) {
  const files: Record<string, string[]> = {};
  // An export refuses a service that isn't connected, as the last check of "tells of no success"
  // shows.
  setConnected({ id: service }, true, activeWorkspaceId());
  setShellBridge({
    async vaultExecuteSchemaApi({ endpointId, payload }: SchemaApiRequest): Promise<SchemaApiAnswer> {
      const data = answer(endpointId, payload);
      // One millisecond keeps the wait before the repeated call from slowing the test.
      if (data === "busy") return { ok: false, summary: "It wants fewer calls.", retryAfterMs: 1 };
      // An answer function refuses a call by returning undefined.
      return data === undefined ? { ok: false, summary: "It refused this (403)." } : { ok: true, summary: "", data };
    },
    async downloadsSaveText({ fileName, content }: { fileName: string; content: string }) {
      // The day is cut from the name, so that what is expected doesn't depend on when the test
      // runs.
      files[fileName.replace(/ \d{4}-\d\d-\d\d/, "")] = content.slice(1).split("\r\n");
      return { ok: true, path: `/downloads/${fileName}` };
    },
  } as Partial<ShellBridge> as ShellBridge);
  return { ...(await executePluginToolCall({ toolName, query: "2026", signal: new AbortController().signal })), saved: files };
}

/**
 * Counts the GoDaddy calls that name a domain: the first one is told "busy", and the later ones
 * get an answer. It lives outside the table so that it lasts from call to call.
 */
let asked = 0;
/**
 * Amounts are in cents, so 9000 is the 90.00 USD of the summary.
 */
const payout = { amount: 9000, currency: "usd", arrival_date: 1_780_000_000, status: "paid", automatic: true };
/**
 * The gross amount is the net plus a fee of 100: a net of 5000 is written as 51.00, 1.00 and
 * 50.00.
 */
const movement = (id: string, net: number) => ({ id, type: "charge", amount: net + 100, fee: 100, net, currency: "usd", created: 1_779_000_000, description: "Tea, green", source: "ch_1" });

it("tells whether each payout adds up, over all pages of its transactions", async () => {
  const asked: SchemaApiRequest["payload"][] = [];
  const { ok, summary, saved } = await run("stripe_export_payout_reconciliation", "stripe", (call, payload) => {
    asked.push(payload);
    if (call === "list_payouts") return { data: [{ ...payout, id: "po_1" }, { ...payout, id: "po_2" }, { ...payout, id: "po_3", automatic: false }], has_more: false };
    // 8500 of 9000 leaves 500 cents, the 5.00 that is not explained.
    if (payload["payout"] === "po_2") return { data: [movement("t9", 8500)], has_more: false };
    // The first page holds 5000 and the second 4000, which together make 9000, so po_1 adds up
    // only if both pages are read. The entry of type "payout" is the payout itself; it must not
    // count, or the sum would be 0 and the transactions three.
    return payload["starting_after"] === "t1" ? { data: [movement("t2", 4000), { ...movement("t3", -9000), type: "payout" }], has_more: false } : { data: [movement("t1", 5000)], has_more: true };
  });
  expect(ok).toBe(true);
  // The query "2026" must reach Stripe as the start of that year, in seconds and not in
  // milliseconds.
  expect(asked[0]).toMatchObject({ "arrival_date[gte]": Date.parse("2026-01-01T00:00:00Z") / 1000 });
  expect(summary).toMatch(/po_1.* 90\.00 USD, paid: 2 transactions, adds up\n.*po_2.*DOESN'T ADD UP, 5\.00 is not explained\n.*po_3.*by hand/);
  expect(saved["Stripe payouts.csv"]).toHaveLength(5);
  expect(saved["Stripe payouts.csv"]?.[1]).toContain('"Tea, green",ch_1,51.00,1.00,50.00,usd');
});

// Each row has the tool, the service, its answers, and the lines expected in each file, heading
// included. A file that isn't listed must not be saved either. For GoDaddy, tea.test brings one
// record, while old.test is cancelled and adds no line.
it.each<[string, string, (call: string, payload: SchemaApiRequest["payload"]) => unknown, Record<string, number>]>([
  ["godaddy_sync_domain_records", "godaddy", (call, { domain }) => (domain && asked++ === 0 ? "busy" : call === "list_domains" ? [{ domain: "tea.test", status: "ACTIVE" }, { domain: "old.test", status: "CANCELLED" }] : domain === "tea.test" ? [{ type: "A", name: "@", data: "1.2.3.4" }] : undefined), { "GoDaddy records.csv": 2 }],
  ["ghl_sync_contacts_and_opportunities", "gohighlevel", (call, { startAfterId }) => {
    // An empty list makes no file, so only the contacts are expected below.
    if (call === "search_opportunities") return { opportunities: [], meta: {} };
    // The pages go from no cursor to c1, to c2, and then to an empty one that still names c2 as
    // the next. The export has to end there and not ask on for ever. Two contacts and the heading
    // make three lines.
    return startAfterId ? { contacts: startAfterId === "c1" ? [{ id: "c2", tags: ["vip"] }] : [], meta: { startAfter: 2, startAfterId: "c2" } } : { contacts: [{ id: "c1" }], meta: { startAfter: 1, startAfterId: "c1" } };
  }, { "HighLevel contacts.csv": 3 }],
])("%s saves what the service lists, to its last page", async (tool, service, answer, lines) => {
  const { ok, saved } = await run(tool, service, answer);
  expect(ok).toBe(true);
  expect(Object.fromEntries(Object.entries(saved).map(([name, rows]) => [name, rows.length]))).toEqual(lines);
});

it("tells of no success that didn't happen", async () => {
  // The payouts can be listed, but their transactions are refused. Half an export must count as a
  // failure and leave no file.
  const refused = await run("stripe_export_payout_reconciliation", "stripe", (call) => (call === "list_payouts" ? { data: [{ ...payout, id: "po_1" }] } : undefined));
  expect(refused).toMatchObject({ ok: false, summary: expect.stringContaining("It refused this (403).") as string, saved: {}, files: [] });
  // The bridge made by run has no backup function, so this fails before anything is asked of
  // Jobber.
  expect(await run("jobber_full_account_backup", "jobber", () => ({}))).toMatchObject({ ok: false, summary: "A backup needs the studio's host." });
  // The bridge is still in place, so the refusal that follows comes from the missing connection
  // and not from a missing host.
  localStorage.clear();
  expect(await executePluginToolCall({ toolName: "godaddy_sync_domain_records", query: "", signal: new AbortController().signal })).toMatchObject({ ok: false, summary: expect.stringContaining("GoDaddy isn't connected") as string });
});

// Two times give a closed span, even where the forms differ: "2024 to 2025-03" ends on the last
// day of March. "since 2024" names one year that is over, so its end is compared with the current
// day.
it.each([
  ["", null], ["all", null], ["2025-2026", { start: "2025-01-01", end: "2026-12-31" }], ["since 2024", { start: "2024-01-01", end: localDay() }],
  ["2026-04-01 to 2026-06-30", { start: "2026-04-01", end: "2026-06-30" }], ["2026-01 to 2026-02", { start: "2026-01-01", end: "2026-02-28" }],
  ["Q2 2026", { start: "2026-04-01", end: "2026-06-30" }], ["2024 to 2025-03", { start: "2024-01-01", end: "2025-03-31" }], ["2025-Q4", { start: "2025-10-01", end: "2025-12-31" }],
])("%j means the time %j", (query, range) => expect(rangeIn(query)).toEqual(range));
