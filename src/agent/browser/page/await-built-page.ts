import type { DockedBrowserAgent } from "../core/contract.ts";
import { callInPage } from "./script-methods.ts";

const limits = { completeMs: 1500, buildingMs: 4000, blankMs: 12_000 };

/** Many pages stand still for a while before they show what they are for. */
export async function awaitBuiltPage(agent: DockedBrowserAgent, hasWaitedForAll = false): Promise<void> {
  const wait = { ...limits, ...(hasWaitedForAll && { completeMs: 0 }) };
  const answer = await callInPage(agent, "waitUntilBuilt", [wait], { timeoutMs: limits.blankMs + 2500 });
  // What has come now may bring more with it.
  if (answer.ok && answer.value) await agent.waitForDomSettle();
}
