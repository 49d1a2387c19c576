import { pause } from "#common/pause.ts";
import type { FoundTarget, Reach } from "../../in-page/aiming/find-target.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { elementNumberIn } from "./element-number.ts";
import { callInPage } from "./script-methods.ts";

/** An element that can be hit, in the pixels of the page. Scripts that go on with it run in its `frame`. */
export interface HitTarget {
  label: string;
  tagName: string;
  /** What kind of input field it is, such as "date"; "" for anything else. */
  inputType: string;
  isReadOnly?: boolean;
  x: number;
  y: number;
  reach?: Reach;
  frame: FrameWay;
}

/** Menus that open under the pointer take a moment to close. */
const pointerMs = 400;

/** Finds what a step names, in the page or any of its frames, and brings it into view. */
export async function locateTarget(agent: DockedBrowserAgent, target: string, isFilledIn = false): Promise<HitTarget | { problem: string }> {
  const number = elementNumberIn(target);
  // Words are sought among what was read, and the page may have gone on since.
  if (!number) {
    const problem = await agent.refreshPageFacts();
    if (problem) return { problem };
  }
  const frames = () => (number ? [agent.lastElementFrames.get(number) ?? []] : agent.lastReadFrames);
  const wanted = number ? `#${number}` : target;
  let found = await findInFrames(agent, wanted, frames(), isFilledIn);
  // Some pages draw everything anew all the time. A new reading gives its number to what took its place.
  for (let look = 0; number && look < 3 && "problem" in found && found.isMissing; look += 1) {
    await agent.refreshPageFacts();
    found = await findInFrames(agent, wanted, frames(), isFilledIn);
  }
  const page = agent.viewMode === "chrome" || agent.controlMode === "user" ? null : agent.getActiveWebview();
  if (!("problem" in found) || !found.isCovered || !page) return found;
  // A menu that is open only because the pointer rests there goes when it moves on.
  const { x, y } = found.showsAt ?? { x: page.fittedPage.width - 3, y: page.fittedPage.height - 3 };
  page.sendInputEvent({ type: "mouseMove", x, y });
  await pause(pointerMs);
  return findInFrames(agent, wanted, frames(), isFilledIn);
}

async function findInFrames(
  agent: DockedBrowserAgent,
  target: string,
  frames: readonly FrameWay[],
  isFilledIn: boolean,
): Promise<HitTarget | Exclude<FoundTarget, { x: number }>> {
  let missing = `There is no "${target}" on this page. Name something that it shows, by its number or its exact text.`;
  let isPerhapsDrawn = false;
  for (const frame of frames) {
    const answer = await callInPage(agent, "findTarget", [target, isFilledIn], { frame });
    const found: FoundTarget = answer.ok ? (answer.value ?? { problem: "The page gave no answer." }) : { problem: answer.error };
    if (!("problem" in found)) {
      const point = await raiseToPage(agent, frame, found);
      return "problem" in point ? point : { ...found, ...point, frame };
    }
    if (found.showsAt) {
      const point = await raiseToPage(agent, frame, found.showsAt);
      return "problem" in point ? point : { ...found, showsAt: point };
    }
    if (!found.isMissing) return found;
    // What one part of the page only draws, the others know nothing of.
    if (!isPerhapsDrawn) missing = found.problem;
    isPerhapsDrawn ||= found.isPerhapsDrawn === true;
  }
  return { problem: missing, isMissing: true };
}

interface Point {
  x: number;
  y: number;
}

/** Where a point of a frame lies in the page, after bringing it into view. */
export async function raiseToPage(agent: DockedBrowserAgent, frame: FrameWay, { x, y }: Point): Promise<Point | { problem: string }> {
  let point: Point = { x, y };
  for (let depth = frame.length; depth > 0; depth -= 1) {
    const around = { frame: frame.slice(0, depth - 1) };
    const answer = await callInPage(agent, "pointInFrame", [frame[depth - 1] ?? 0, point.x, point.y], around);
    const found = answer.ok ? (answer.value ?? { problem: "The page gave no answer." }) : { problem: answer.error };
    if ("problem" in found) return found;
    point = found;
  }
  return point;
}
