/*
 * Reads a table page by page, saves it as a file and tells the model how far the rows can be taken
 * as complete. The rows take two forms: plain CSV for the project and the model, and a spreadsheet
 * text for the owner's downloads. Saving comes before the verdict, and the mission's checklist is
 * marked only if the table is complete and the file was saved. The rows come from a page, so they
 * reach the model wrapped as outside data.
 */
import { pathInProject } from "#agent/tools/working-folder.ts";
import { localDay } from "#common/text/local-day.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { hasDecimalComma, spreadsheetText } from "#common/text/spreadsheet-text.ts";
import { markHarvestVerified } from "#conversation/ledger/mission-checklist.ts";
import { noteDownload } from "#conversation/limits/task-downloads.ts";
import { wrapUntrustedExternalData } from "#conversation/limits/untrusted-data.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { harvestPages, type Harvest } from "../../harvest/harvest-pages.ts";
import { toCsv } from "../../harvest/joined-rows.ts";
import { noteUnseenChange } from "../unseen-changes/unseen-changes.ts";
import type { ToolHandler, ToolStep } from "../tool-step.ts";

/** A table of this length the model reads whole; of a longer one it sees the beginning. */
const longestShown = 12_000;

/** Reads every page of a table into a file. */
export const harvest: ToolHandler = async (step) => {
  const { agent, action, task: { sessionId }, signal } = step;
  if (!agent.getActiveWebview() && agent.viewMode !== "chrome") return "⚠️ No page is open. Navigate to the table first.";
  const target = actionText(action, "target");
  // A target that says nothing is passed on as empty.
  const result = await harvestPages(agent, saysNothing(target) ? "" : target, signal);
  if ("problem" in result) {
    agent.logActivity(action.tool, `Nothing to read: ${result.problem}`, { status: "failed" });
    return `⚠️ ${result.problem}`;
  }
  const csv = toCsv(result.columns, result.rows);
  const site = URL.parse(agent.currentUrl)?.hostname ?? "table";
  // A table without column names has an empty first row, which is dropped from the owner's
  // version.
  const { isSaved, place, refusal = "" } = await saveTable(step, { csv, forOwner: spreadsheetText([result.columns, ...result.rows].filter((row) => row.length > 0)) }, site);
  signal.throwIfAborted();

  const { isComplete, text } = verdictOf(result);
  if (isComplete && isSaved) markHarvestVerified(sessionId, { category: "data_harvest", detail: `${text} ${place}`, count: result.rows.length });
  // The log tells of the reading alone: a complete table whose file could not be saved is still
  // logged as completed, while the answer says what went wrong with the file.
  agent.logActivity(action.tool, `${isComplete ? "Harvested" : "Read part of a table:"} ${result.rows.length} rows on ${site}`, {
    status: isComplete ? "completed" : "failed",
  });
  // A CSV of 12,000 characters is shown whole. One of 20,000 is cut at the last line break up to
  // position 6,000, so that the end isn't a line broken off in the middle.
  const shown = csv.length <= longestShown ? csv : csv.slice(0, csv.lastIndexOf("\n", longestShown / 2));
  const heading = shown === csv ? "All rows:" : "The first rows (the file has all):";
  const { wrappedText } = wrapUntrustedExternalData({ rawText: shown, sourceLabel: agent.currentUrl, sessionId });
  return `${isComplete ? "✅" : "⚠️"} ${text}\n${refusal}${place}\n${heading}\n${wrappedText}`;
};

/** Into the project where the step names a file of it, by the rules for such files; else into the downloads. */
async function saveTable({ agent, action, task, signal }: ToolStep, { csv, forOwner }: { csv: string; forOwner: string }, site: string): Promise<{ isSaved: boolean; place: string; refusal?: string }> {
  const filePath = actionText(action, "filePath");
  // Writing goes through a step of its own, so that it is judged like any other write. Without a
  // project or a path, this is null and the downloads are used directly.
  const written = filePath && task.project ? await agent.runStep({ tool: "write_code_file", filePath, content: csv }, { task, signal }) : null;
  const noteSaved = (path: string) => noteUnseenChange({ files: [path], from: site, chatId: task.sessionId });
  if (written?.outcome === "done") {
    noteSaved(`${task.project?.path}/${pathInProject(task.project?.path ?? "", filePath)}`);
    return { isSaved: true, place: written.text };
  }
  // The write may have failed because the turn was ended; then nothing may land in the downloads
  // either.
  signal.throwIfAborted();
  // A path "reports/orders.xlsx" gives "orders.csv". Without a usable name, the site and the day
  // make one.
  const fileName = `${wantedName(action) || `${site} ${localDay()}`}.csv`;
  // Where the host or this method is missing, the result is undefined, which counts as not saved.
  const saved = await getShellBridge()?.downloadsSaveText?.({ fileName, content: forOwner });
  if (saved?.ok) {
    noteDownload(task.sessionId, saved.path);
    noteSaved(saved.path);
  }
  const parted = hasDecimalComma() ? ", with semicolons between the cells, as the owner's spreadsheet wants them" : "";
  const place = saved?.ok ? `Saved as ${saved.path}${parted}` : `The file could not be saved: ${saved?.error ?? "that needs the studio's host."}`;
  // What the owner reads of a step that he denies holds the whole table.
  const refusal = written && `${written.outcome === "denied" ? "The owner doesn't want it in the project." : written.text}\n`;
  // A refusal is passed on only if a write into the project was tried and not done, so the model
  // learns why the file is in the downloads instead.
  return { isSaved: saved?.ok ?? false, place, ...(refusal && { refusal }) };
}

/** Without a project, a path is only a name. */
function wantedName(action: ToolStep["action"]): string {
  const name = actionText(action, "fileName", "filename", "file_name", "filePath").split(/[\\/]/).at(-1) ?? "";
  // The ending goes because ".csv" is added later; only the endings listed here are taken off.
  return saysNothing(name) ? "" : name.trim().replace(/\.(?:csv|json|ods|tsv|txt|xlsx?)$/i, "");
}

/**
 * A known gap comes first, even if the count happens to fit. Without a total, or with a total of
 * 0, the table counts as complete, and the text says that nothing confirms it. Otherwise the
 * numbers must be equal: with a total of 50, both 48 rows and 52 rows are incomplete, the latter
 * perhaps from rows counted twice.
 */
function verdictOf({ rows, pages, total, gap, isWanted }: Harvest): { isComplete: boolean; text: string } {
  const other = isWanted ? "" : " None holds the words of the target, so this is the largest table.";
  const read = `Read ${rows.length} rows on ${pages} ${pages === 1 ? "page" : "pages"}.${other}`;
  if (gap) return { isComplete: false, text: `${read} Perhaps not all: ${gap}${total ? ` The page names ${total} in all.` : ""}` };
  if (!total) return { isComplete: true, text: `${read} The page names no total to check this against.` };
  if (rows.length === total) return { isComplete: true, text: `${read} That is the total that the page names.` };
  return { isComplete: false, text: `${read} But the page names ${total}: look for filters, a hidden page or rows that were counted twice.` };
}
