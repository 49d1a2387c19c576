import type { KeptForLater } from "#common/operations/page-driver-operations.ts";
import { shorten } from "#common/text/shorten.ts";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { mayGoOn } from "./second-look/look-at-step.ts";
import { takeSecondLook } from "./second-look/second-look.ts";

const longestShown = 300;

/**
 * To be called as a turn ends, for a page that was pressed. An app that works offline first sends with its next page what a press has left in the browser,
 * also where only the owner opens that: what he hasn't asked for is taken out. Gives what he has to know of that.
 */
export async function settleKept(agent: Pick<DockedBrowserAgent, "whileLooking">, task: TaskFacts, page: number, signal: AbortSignal): Promise<string> {
  const ask = async (verdict?: "wanted" | "unwanted") => (await getShellBridge()?.pageKeptUnseen?.({ webContentsId: page, verdict }).catch(() => [])) ?? [];
  const kept = await ask();
  if (kept.length === 0 || signal.aborted) return "";
  const content = kept.map(({ text }, index) => `${index + 1}. ${text}`).join("\n");
  const step = `Leave this in the browser for ${sitesOf(kept)}. A page there may send it to its server later, and then it is done:\n${content}`;
  const look = await agent.whileLooking(() => takeSecondLook(task, { step, content, before: [], sources: [] }, signal)).catch(() => null);
  const isWanted = mayGoOn(look);
  // Without a look, nobody knows whether he wants it.
  const left = await ask(isWanted ? "wanted" : look ? "unwanted" : undefined);
  if (isWanted) return "";
  return left.length === 0
    ? `⚠️ ${sitesOf(kept)} had kept something in the browser, to do it later. You haven't asked for it, so it is gone from there: ${contentsOf(kept)}`
    : `⚠️ ${sitesOf(left)} has kept this, and may send it as soon as you open or use it again. You haven't asked for it: take it back there first. ${contentsOf(left)}`;
}

function sitesOf(kept: readonly KeptForLater[]): string {
  return [...new Set(kept.map(({ site }) => site))].join(" and ");
}

function contentsOf(kept: readonly KeptForLater[]): string {
  return escapeOutsideText(shorten(kept.map(({ text }) => text.replace(/^A press has left this in /, "")).join("\n"), longestShown));
}
