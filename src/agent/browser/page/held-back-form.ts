import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { callInPage } from "./script-methods.ts";

/**
 * What the model reads when the browser hasn't sent the form whose button was just pressed; "" when it has, or there is none.
 * The browser says so only in a bubble, which is no part of the page.
 */
export async function explainHeldBackForm(agent: DockedBrowserAgent, frames: readonly FrameWay[], done: string): Promise<string> {
  for (const frame of agent.isWebviewChallengeScreen() ? [] : frames) {
    const answer = await callInPage(agent, readHindrance, [], { frame });
    if (answer.ok && answer.value) return `${done}, but the browser did not send the form. ${escapeOutsideText(answer.value)}`;
  }
  return "";
}

/** Runs in the page. */
function readHindrance(): string {
  const world = globalThis as PageWorld;
  const { daravorHeldBack: heldBack, daravorKit: kit } = world;
  // Later steps in other frames have nothing to do with it.
  world.daravorHeldBack = undefined;
  // Then the page has done something of its own with the click.
  if (!heldBack || !kit || heldBack.event.defaultPrevented) return "";
  const { field } = heldBack;
  return field.isConnected && !field.validity.valid ? `"${kit.describe(field).label}": ${field.validationMessage}` : "";
}
