import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { callInPage } from "./script-methods.ts";

/**
 * What the model reads when a press came to nothing, as with a form that the browser hasn't sent; "" when it didn't.
 * The browser says so only in a bubble, which is no part of the page.
 */
export async function explainHeldBackForm(agent: DockedBrowserAgent, frames: readonly FrameWay[], done: string): Promise<string> {
  for (const frame of agent.isWebviewChallengeScreen() ? [] : frames) {
    const answer = await callInPage(agent, "readHindrance", [], { frame });
    if (answer.ok && answer.value) return `${done}, but ${escapeOutsideText(answer.value)}`;
  }
  return "";
}
