/*
 * Scrolls the page, or one numbered element, in a direction read from loose wording. The page's
 * own script is tried first, frame by frame, until something moves. If nothing does, a turn of the
 * mouse wheel is tried in the docked browser. The answer tells a move from a page that is at its
 * end.
 */
import { actionText } from "#conversation/protocol/agent-action.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { callInPage } from "../../page/script-methods.ts";
import { withPage, type ToolHandler } from "../tool-step.ts";

/** "to the top", "page up", "end of page" */
const directions = [["top", /\b(?:top|start|beginning)\b/], ["bottom", /\b(?:bottom|end)\b/], ["up", /\bup\b/], ["down", /^$|\bdown\b/]] as const;

export const scroll: ToolHandler = async (step) => {
  const { agent, action, signal } = step;
  const wanted = actionText(action, "direction", "text").toLowerCase().replaceAll("_", " ").trim();
  // The first pattern that fits wins, so "top" and "bottom" go before "up" and "down". An empty
  // wish fits the last one and scrolls down; "right" fits none.
  const [direction] = directions.find(([, names]) => names.test(wanted)) ?? [];
  if (!direction) return `⚠️ Nothing was scrolled: the page goes "up", "down", "top" or "bottom", and not "${wanted}".`;
  // "12", "#12" and "[#12]" all give "12". Any other target gives "", and the frames last read are
  // tried instead.
  const id = /^\[?#?(\d+)\]?$/.exec(actionText(action, "target").trim())?.[1] ?? "";
  // Some pages are nothing but a frame.
  const frames = id ? [agent.lastElementFrames.get(id) ?? []] : agent.lastReadFrames;
  let hasMoved = false;
  // With a number, a single frame is asked: the one where that element was last read, or the page
  // itself (an empty path) if the number is unknown.
  for (const frame of frames) {
    const answer = await callInPage(agent, "scrollPage", [direction, id], { frame });
    signal.throwIfAborted();
    // An error in an inner frame only passes the turn to the next one; an error in the page itself
    // ends the step.
    if (!answer.ok && frame.length === 0) return `❌ The page can't be scrolled: ${answer.error}`;
    hasMoved = answer.ok && answer.value === true;
    if (hasMoved) break;
  }
  // The wheel is the second choice, for when no frame has moved by script.
  if (!hasMoved) hasMoved = await turnWheel(agent, direction);
  signal.throwIfAborted();
  await agent.waitForNetworkAndDomIdle();
  agent.logActivity(action.tool, `Scrolled ${direction} on ${agent.currentTitle || agent.currentUrl}`);
  const end = /^(?:top|bottom)$/.test(direction) ? `is at its ${direction} already` : `does not go further ${direction}`;
  return withPage(step, hasMoved ? `✅ Scrolled ${direction}.` : `⚠️ The page ${end}.`);
};

/** Maps and some lists move their contents by themselves when they feel the wheel. True when the page shows something else then. */
async function turnWheel(agent: DockedBrowserAgent, direction: string): Promise<boolean> {
  // In real Chrome no wheel is turned, and the result stays "not moved".
  const page = agent.viewMode === "chrome" ? null : agent.getActiveWebview();
  if (!page) return false;
  // The visible text is fetched anew before and after the turn. Without the second fetch the old
  // text would be compared with itself, and nothing would ever seem to move.
  await agent.refreshPageFacts();
  const before = agent.currentVisibleFullPageText;
  const { width, height } = page.fittedPage;
  const [x, y] = [width / 2, height / 2];
  // On a page 800 high, "down" turns 680, which leaves a strip of the old view to go on from, and
  // "bottom" turns 8000.
  const distance = height * (/^(?:top|bottom)$/.test(direction) ? 10 : 0.85);
  // The wheel turns over the middle of the page, and a negative distance goes up.
  page.sendInputEvent({ type: "mouseWheel", x, y, deltaX: 0, deltaY: /^(?:up|top)$/.test(direction) ? -distance : distance });
  await agent.waitForNetworkAndDomIdle();
  await agent.refreshPageFacts();
  return agent.currentVisibleFullPageText !== before;
}
