/*
 * Sends two page functions as one script, so that the rows are found and read in the same
 * document, with no navigation between two calls.
 */
import { toPageScript, type PageScriptAnswer } from "#platform/page-script/to-page-script.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { findRows } from "../snapshot/page-scripts/find-rows.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { readRows, type PageRows } from "./read-rows.ts";

/** `readRows` in a document that may just have come, and that no reading has prepared. */
export async function askForRows(agent: DockedBrowserAgent, near: string, frame: FrameWay): Promise<PageScriptAnswer<PageRows>> {
  // The comma runs `findRows` first and drops its value; the script's result is that of
  // `readRows`.
  const script = `(${toPageScript(findRows, [])}, ${toPageScript(readRows, [near])})`;
  const answer = (await agent.execScriptInPage(script, { frame })) as PageScriptAnswer<PageRows> | { error?: string } | null;
  // Without "ok", the script itself didn't get through. That and null become a failed answer, so
  // callers have one shape to check.
  return answer && "ok" in answer ? answer : { ok: false, error: answer?.error ?? "The page gave no answer." };
}
