import type { PageRows } from "../../in-page/harvest/read-rows.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { callInPage } from "../page/script-methods.ts";
import { countsIn, isSame, joinGrowingRows } from "./joined-rows.ts";
import { scrollTimeMs, takeTable } from "./table-hands.ts";

export interface Harvest {
  columns: string[];
  rows: string[][];
  pages: number;
  /** What the page itself says there is; 0 when it doesn't. */
  total: number;
  /** Why some may be missing; "" when it got from the first page to the last. */
  gap: string;
  /** False when no table holds the wanted words, so that the largest was taken. */
  isWanted: boolean;
}

interface Problem {
  problem: string;
}

/** The step has 240 s; the file has to be written as well. */
const longestWalkMs = 210_000;
const mostRows = 50_000;
const changeTimeMs = 8000;
/** At the end of a list that may load on. */
const endTimeMs = 1500;
const unclearNext = 'A "Next" below may show more rows, or do something else. If it turns the page, press it and harvest again.';
/** In screens: so that no row is passed over, and to the end. */
const step = 0.85;
const toEnd = 10_000;

/** Reads a table or list to its end: over its pages, behind "Load more", or by scrolling. */
export async function harvestPages(agent: DockedBrowserAgent, near: string, signal: AbortSignal): Promise<Harvest | Problem> {
  const endsAt = performance.now() + longestWalkMs;
  const start = await findRows(agent, near);
  signal.throwIfAborted();
  if ("problem" in start) return start;
  const { frame, first } = start;
  const { scroll, readFromTop, readChanged, lookOn, turn } = takeTable(agent, near, frame, signal);
  let shown = await readFromTop(first, true);
  let { rows } = shown;
  /** Where the rows of the page in front begin. */
  let pageStart = 0;
  let pages = 1;
  let total = 0;
  let startGap = "";
  /** Some tables keep only the rows in view. True until a scroll shows the same ones. */
  let mayBeWindowed = true;
  let stride = step;
  const done = (gap = ""): Harvest => ({ columns: first.columns, rows, pages, total, gap: gap || startGap, isWanted: first.isNear });

  for (;;) {
    signal.throwIfAborted();
    if (performance.now() > endsAt) return done("The time for one step is up.");
    if (rows.length >= mostRows) return done(`More than ${mostRows} rows are too many for one harvest.`);
    await agent.waitIfUserInControl(signal);
    if (mayBeWindowed && (await scroll(step, false)).hasMoved) {
      const later = await readChanged(shown, scrollTimeMs);
      if ("problem" in later) return done(later.problem);
      mayBeWindowed = !isSame(later, shown);
      if (mayBeWindowed) {
        addToPage(later);
        continue;
      }
    }

    const look = await lookOn();
    if ("problem" in look) return done(look.problem);
    const { next, hasEarlier, hasUnclearNext, countText, pageText } = look;
    const [page = 0, lastPage = 0] = (pageText.match(/\d+/g) ?? []).map(Number);
    const counts = countsIn(countText);
    total ||= counts.total;
    if (pages === 1 && (hasEarlier || counts.from > 1 || page > 1)) startGap = "This was not the first page of the table. Go there and harvest again.";

    const problem = next && (await turn(next));
    signal.throwIfAborted();
    if (problem) return done(problem);
    const isMoreBelow = !next && (await scroll(stride, true)).isMoreBelow;
    const later = await readChanged(shown, next ? changeTimeMs : isMoreBelow ? scrollTimeMs : endTimeMs);
    if ("problem" in later) return done(later.problem);
    const isOtherPage = next !== null && next.kind !== "more";
    if (isSame(later, shown)) {
      if (isMoreBelow) {
        // All rows are there already, and more can only come at the end.
        stride = toEnd;
        continue;
      }
      if (isOtherPage) return done("The next page did not appear.");
      if (page < lastPage) return done(`The page says "${pageText}", but nothing was found that leads on.`);
      return done(hasUnclearNext && !total ? unclearNext : "");
    }
    if (isOtherPage) {
      if (later.kind !== first.kind) return done("What came next was another table. It was left out.");
      shown = mayBeWindowed ? await readFromTop(later, false) : later;
      pageStart = rows.length;
      rows = [...rows, ...shown.rows];
    } else addToPage(later);
    if (next) pages++;
    agent.showWork({ status: `Reading page ${pages}: ${rows.length} rows so far` });
  }

  function addToPage(later: PageRows): void {
    rows = [...rows.slice(0, pageStart), ...joinGrowingRows(rows.slice(pageStart), later.rows)];
    shown = later;
  }
}

/** The document with the table that fits best: the page itself, or one of its frames. */
async function findRows(agent: DockedBrowserAgent, near: string): Promise<{ frame: FrameWay; first: PageRows } | Problem> {
  const problem = await agent.refreshPageFacts();
  if (problem) return { problem };
  let best: { frame: FrameWay; first: PageRows } | null = null;
  for (const frame of agent.lastReadFrames) {
    const answer = await callInPage(agent, "readRows", [near], { frame });
    if (!answer.ok && frame.length === 0) return { problem: answer.error };
    const first = answer.ok ? answer.value : null;
    if (first && first.rows.length > 0 && first.fit > (best?.first.fit ?? 0)) best = { frame, first };
  }
  return best ?? { problem: "This page shows no table and no list of like entries." };
}
