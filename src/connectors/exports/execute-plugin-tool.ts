/*
 * Runs the export tools that the agent calls by name. The query is read once for a span of time,
 * which then goes either to the studio's host, for a Jobber backup, or to a service export whose
 * tables are saved here as CSV files. Both ways end in the same kind of result, and errors caught
 * on the way become its summary with ok false. The abort signal goes along, so a stopped call also
 * stops the work behind it.
 */
import { createId } from "#common/ids.ts";
import { localDay } from "#common/text/local-day.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { amountText, spreadsheetText } from "#common/text/spreadsheet-text.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { getConnectorScopes } from "../catalogue/connections.ts";
import { buildConnectorCatalog } from "../catalogue/connector-catalog.ts";
import { activeWorkspaceId } from "../official-api/workspace.ts";
import { jobberBackup } from "./plugin-tools.ts";
import { exportGoDaddyRecords, exportHighLevel, exportStripePayouts, type DateRange, type Exported, type ExportedTable } from "./service-exports.ts";

export interface PluginToolResult {
  ok: boolean;
  summary: string;
  /** Only the owner can go on: there is no key, or none that holds. */
  requiresLogin?: boolean;
  /** What was saved for the owner. */
  files: string[];
  /**
   * Rows over all tables, or the total in the backup's manifest; 0 after a failure.
   */
  count: number;
}

/**
 * The Jobber backup isn't among these: the host writes its files itself, so there are no tables to
 * save here.
 */
const exporting: Readonly<Record<string, (range: DateRange | null, signal: AbortSignal) => Promise<Exported>>> = {
  stripe_export_payout_reconciliation: exportStripePayouts,
  godaddy_sync_domain_records: exportGoDaddyRecords,
  ghl_sync_contacts_and_opportunities: exportHighLevel,
};

/** Never rejects, and never tells of more than has happened. */
export async function executePluginToolCall({ toolName, query, signal }: { toolName: string; query: string; signal: AbortSignal }): Promise<PluginToolResult> {
  const range = rangeIn(query);
  if (toolName === jobberBackup) return backUpJobber(range, signal);
  const run = exporting[toolName];
  if (!run) return failed(`No service has a tool "${toolName}".`);
  try {
    const { tables, findings } = await run(range, signal);
    // The call may have been stopped while the last answer came in. Without this check, files
    // would still be saved for it.
    signal.throwIfAborted();
    const files: string[] = [];
    for (const table of tables.filter(({ rows }) => rows.length > 0)) files.push(await save(table));
    // Having nothing to save is still a success; the findings follow in either case.
    const places = files.length > 0 ? `Saved as ${files.join(" and ")}` : "There is nothing to save";
    return { ok: true, files, count: tables.reduce((sum, { rows }) => sum + rows.length, 0), summary: [places, ...findings].join("\n") };
  } catch (error) {
    return failed(`Nothing complete could be saved. ${reasonOf(error)}`);
  }
}

/**
 * "2025-2026" means these years, "2026-01 to 2026-03" and "Q1 2026" these months, and "2026-01-01 to 2026-03-31" these days. One alone may be
 * meant as "since 2024": whoever looks for what is missing in a backup finds it too late. Null for all that there is.
 */
export function rangeIn(query: string): DateRange | null {
  // Sorting as text is sorting by time for these forms, and a bare year comes before its own
  // months. In "2025-2026" the second part is no month, so two years are found.
  const named = withMonths(query).match(/\b20\d\d(?:-(?:0[1-9]|1[0-2])(?:-[0-3]\d)?)?\b/g);
  const [first, last] = [named?.toSorted()[0], named?.toSorted().at(-1)];
  if (!first || !last) return null;
  const [year = "", month = "12", day] = last.split("-");
  // Day 0 is the last day of the month before, and months count from 0 here: 2026 and 2 give
  // 2026-02-28. A bare year takes month 12 and ends on December 31.
  const end = day ? last : localDay(new Date(Number(year), Number(month), 0));
  const today = localDay();
  // The slice fills up what is missing: "2024" and "2024-01" both start on 2024-01-01, and a full
  // date stays as it is. A single time that is already over reaches to today, while one that still
  // runs keeps its own end.
  return { start: `${first}-01-01`.slice(0, 10), end: first === last && end < today ? today : end };
}

/** "Q1 2026" and "2026-Q1" are "2026-01 2026-03". */
function withMonths(query: string): string {
  const monthOf = (year: string, number: number) => `${year}-${String(number).padStart(2, "0")}`;
  // The first step turns "2026-Q1" round, so the second needs only one order. Q2 then gives months
  // 2 * 3 - 2 = 4 and 2 * 3 = 6.
  return query.replace(/\b(20\d\d)\W?(Q[1-4])\b/gi, "$2 $1")
    .replace(/\bQ([1-4])\W{0,2}(20\d\d)\b/gi, (_, quarter: string, year: string) => `${monthOf(year, Number(quarter) * 3 - 2)} ${monthOf(year, Number(quarter) * 3)}`);
}

async function backUpJobber(range: DateRange | null, signal: AbortSignal): Promise<PluginToolResult> {
  const { jobberFullBackupExecute, jobberFullBackupStop } = getShellBridge() ?? {};
  if (!jobberFullBackupExecute) return failed("A backup needs the studio's host.");
  const workspaceId = activeWorkspaceId();
  const connector = buildConnectorCatalog().find(({ id }) => id === "jobber");
  // Only an explicit true lets the backup start; a scope that isn't set refuses as well.
  if (connector && getConnectorScopes(connector, workspaceId)["read"] !== true) return failed("The owner doesn't let you read anything at Jobber. He can change that in the Bot Market, under Connectors.");
  // The id is made here and not by the host, so that stop can name the run while its answer is
  // still awaited.
  const runId = createId("backup");
  // An error in stopping is swallowed: the outcome is told by the backup's own answer, which is
  // still awaited.
  const stop = () => void jobberFullBackupStop?.({ runId }).catch(() => {});
  signal.addEventListener("abort", stop);
  try {
    const { ok, requiresLogin, summaryMarkdown, manifest } = await jobberFullBackupExecute({ runId, workspaceId, ...(range && { dateRangeStart: range.start, dateRangeEnd: range.end }) });
    // Lists without records are left out of the files told to the owner.
    const lists = Object.entries(manifest?.entities ?? {}).flatMap(([name, { total }]) => (total > 0 ? [name] : []));
    const files = manifest ? ["manifest", ...lists].map((name) => `${manifest.latestDirectory}/${name}.json`) : [];
    return { ok, summary: summaryMarkdown, files, count: manifest?.totalRecordsAcrossAllTables ?? 0, ...(requiresLogin && { requiresLogin }) };
  } catch (error) {
    return failed(reasonOf(error));
  } finally {
    // Otherwise a later abort of the same signal would ask the host to stop a run that has ended.
    signal.removeEventListener("abort", stop);
  }
}

function failed(summary: string): PluginToolResult {
  return { ok: false, summary, files: [], count: 0 };
}

async function save({ name, rows }: ExportedTable): Promise<string> {
  // Rows may have different keys, so the columns are gathered from all of them, in the order in
  // which they first appear. A row without a column gets an empty cell.
  const columns = [...new Set(rows.flatMap((row) => Object.keys(row)))];
  const textOf = (value: unknown) => (typeof value === "object" && value !== null ? JSON.stringify(value) : amountText(String(value ?? "")));
  const content = spreadsheetText([columns, ...rows.map((row) => columns.map((column) => textOf(row[column])))]);
  const saved = await getShellBridge()?.downloadsSaveText?.({ fileName: `${name} ${localDay()}.csv`, content });
  // The throw ends in the catch of executePluginToolCall, so a file that wasn't written is never
  // named as saved.
  if (!saved?.ok) throw new Error(saved?.error ?? "Saving needs the studio's host.");
  return saved.path;
}
