import { pause } from "#common/pause.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { NextPage, Pager } from "../../in-page/harvest/find-next-page.ts";
import type { PageRows } from "../../in-page/harvest/read-rows.ts";
import type { TableCounts } from "../../in-page/harvest/survey-table.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { raiseToPage } from "../page/locate-target.ts";
import { callInPage, webContentsIdOf } from "../page/script-methods.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { isSame } from "./joined-rows.ts";

interface Problem {
  problem: string;
}

export interface TableHands {
  scroll(screens: number, withPage: boolean): Promise<{ hasMoved: boolean; isMoreBelow: boolean }>;
  readFromTop(page: PageRows, withPage: boolean): Promise<PageRows>;
  /** Gives the rows as soon as others than `before` stand still, or what there is when the time is up. */
  readChanged(before: PageRows, limitMs: number): Promise<PageRows | Problem>;
  /** What the page says around the table, and what leads on from it. */
  lookOn(): Promise<(TableCounts & Pager) | Problem>;
  /** "" or why the next page can't be reached. */
  turn(next: NextPage): Promise<string>;
}

/** A list that loads on as it is scrolled. */
export const scrollTimeMs = 200;
const lookAgainMs = 120;

/** Reads and moves the one table that is being harvested. */
export function takeTable(agent: DockedBrowserAgent, near: string, frame: FrameWay, signal: AbortSignal): TableHands {
  return { scroll, readFromTop, readChanged, lookOn, turn };

  async function scroll(screens: number, withPage: boolean): Promise<{ hasMoved: boolean; isMoreBelow: boolean }> {
    const answer = await callInPage(agent, "scrollOn", [screens, withPage], { frame });
    return (answer.ok && answer.value) || { hasMoved: false, isMoreBelow: false };
  }

  async function readFromTop(page: PageRows, withPage: boolean): Promise<PageRows> {
    if (!(await scroll(-10_000, withPage)).hasMoved) return page;
    const later = await readChanged(page, scrollTimeMs);
    return "problem" in later ? page : later;
  }

  async function lookOn(): Promise<(TableCounts & Pager) | Problem> {
    // A page that draws itself anew all the time has another table each time.
    for (let look = 0; look < 5; look++) {
      const counts = await callInPage(agent, "surveyTable", [], { frame });
      const pager = await callInPage(agent, "findNextPage", [], { frame });
      if (!counts.ok || !pager.ok) return { problem: counts.ok ? "The page gave no answer." : counts.error };
      if (counts.value && pager.value) return { ...counts.value, ...pager.value };
      await callInPage(agent, "readRows", [near], { frame });
    }
    return { problem: "The page changes too fast to find what leads on." };
  }

  async function turn(next: NextPage): Promise<string> {
    if (next.kind === "covered") return "Something lies over the button for the next page. Deal with that first.";
    if (next.kind === "option") {
      if (signal.aborted || agent.controlMode === "user") return "The list of pages was not used.";
      const answer = await callInPage(agent, "chooseOption", [next.option], { frame });
      return answer.ok ? (answer.value ?? "") : answer.error;
    }
    const point = await raiseToPage(agent, frame, next);
    if ("problem" in point) return point.problem;
    const isClicked = await agent.sendNativeTrustedClick(point.x, point.y, signal);
    return isClicked ? "" : "The button for the next page could not be pressed.";
  }

  /** The page may still show the old rows, or only some of the new ones, for a while. */
  async function readChanged(before: PageRows, limitMs: number): Promise<PageRows | Problem> {
    const end = performance.now() + limitMs;
    const webContentsId = webContentsIdOf(agent.getActiveWebview()) ?? 0;
    await getShellBridge()?.browserWaitNetworkIdle?.({ webContentsId, timeoutMs: limitMs / 2, quietWindowMs: lookAgainMs }).catch(() => {});
    let last: PageRows | undefined;
    for (;;) {
      await pause(lookAgainMs);
      signal.throwIfAborted();
      const answer = await callInPage(agent, "readRows", [near], { frame });
      const isLate = performance.now() >= end;
      const page = answer.ok ? answer.value : undefined;
      // Between two pages there is none.
      if (!page && isLate) return { problem: answer.ok ? "The page gave no answer." : answer.error };
      if (!page && frame.length > 0) await agent.refreshPageFacts();
      if (!page) continue;
      const isStill = last !== undefined && isSame(page, last);
      if ((page.rows.length > 0 && !isSame(page, before) && isStill) || isLate) return page;
      last = page;
    }
  }
}
