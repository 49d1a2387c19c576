import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage, webContentsIdOf } from "../page/script-methods.ts";
import { findNextPage } from "./find-next-page.ts";
import { joinGrowingRows, totalOf } from "./joined-rows.ts";
import { readRows, type PageRows } from "./read-rows.ts";
import { scrollOn } from "./scroll-on.ts";

export interface Harvest {
  columns: string[];
  rows: string[][];
  pages: number;
  /** What the page itself says there is; 0 when it doesn't. */
  total: number;
  /** Why it ended before the last page; "" when it got there. */
  brokenOff: string;
}

/** The step has 240 s; the file has to be written as well. */
const longestWalkMs = 210_000;
const mostRows = 50_000;
const changeTimeMs = 8000;
/** A list that loads on as it is scrolled: on the way, and at its end. */
const scrollTimeMs = 200;
const endTimeMs = 1500;
const lookAgainMs = 120;

/** Reads a table or list to its end: over its pages, behind "Load more", or by scrolling. */
export async function harvestPages(agent: DockedBrowserAgent, near: string, signal: AbortSignal): Promise<Harvest | { problem: string }> {
  const endsAt = Date.now() + longestWalkMs;
  const first = await read();
  if ("problem" in first) return first;
  if (first.rows.length === 0) return { problem: "This page shows no table and no list of like entries." };
  let { rows } = first;
  let shown = first;
  let pages = 1;
  const done = (brokenOff = ""): Harvest => ({ columns: first.columns, rows, pages, total: totalOf(shown.countText || first.countText), brokenOff });

  for (;;) {
    signal.throwIfAborted();
    if (Date.now() > endsAt) return done("The time for one step is up.");
    if (rows.length >= mostRows) return done(`More than ${mostRows} rows are too many for one harvest.`);
    await agent.waitIfUserInControl(signal);
    const next = await callInPage(agent, findNextPage, []);
    if (!next.ok) return done(next.error);
    const before = JSON.stringify(shown.rows);
    if (next.value) {
      const isClicked = await agent.sendNativeTrustedClick(next.value.x, next.value.y, signal);
      signal.throwIfAborted();
      if (!isClicked) return done("The button for the next page could not be pressed.");
    }
    const scrolled = next.value ? null : await callInPage(agent, scrollOn, []);
    const isMoreBelow = scrolled?.ok === true && scrolled.value === true;
    const later = await readChanged(before, next.value ? changeTimeMs : isMoreBelow ? scrollTimeMs : endTimeMs);
    if ("problem" in later) return done(later.problem);
    if (JSON.stringify(later.rows) === before) {
      if (isMoreBelow) continue;
      return next.value?.kind === "next" ? done("The next page did not appear.") : done();
    }
    rows = next.value?.kind === "next" ? [...rows, ...later.rows] : joinGrowingRows(rows, later.rows);
    shown = later;
    if (next.value) pages++;
    agent.agentStatusText = `Reading page ${pages}: ${rows.length} rows so far`;
    agent.emit();
  }

  async function read(): Promise<PageRows | { problem: string }> {
    const answer = await callInPage(agent, readRows, [near]);
    return answer.ok ? (answer.value ?? { problem: "The page gave no answer." }) : { problem: answer.error };
  }

  /** The page may still show the old rows, or only some of the new ones, for a while. */
  async function readChanged(before: string, limitMs: number): Promise<PageRows | { problem: string }> {
    const end = Date.now() + limitMs;
    const webContentsId = webContentsIdOf(agent.getActiveWebview()) ?? 0;
    await getShellBridge()?.browserWaitNetworkIdle?.({ webContentsId, timeoutMs: limitMs / 2, quietWindowMs: lookAgainMs }).catch(() => {});
    let last = "";
    for (;;) {
      await new Promise((resolve) => setTimeout(resolve, lookAgainMs));
      signal.throwIfAborted();
      const page = await read();
      if ("problem" in page) return page;
      const shownRows = JSON.stringify(page.rows);
      const isNew = page.rows.length > 0 && shownRows !== before;
      if ((isNew && shownRows === last) || Date.now() >= end) return page;
      last = shownRows;
    }
  }
}
