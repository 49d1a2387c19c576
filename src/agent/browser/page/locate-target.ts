import type { DockedBrowserAgent } from "../core/contract.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { findTarget, type FoundTarget } from "./find-target.ts";
import { pointInFrame } from "./point-in-frame.ts";
import { callInPage } from "./script-methods.ts";

/** An element that can be hit, in the pixels of the page. Scripts that go on with it run in its `frame`. */
export interface HitTarget {
  label: string;
  tagName: string;
  x: number;
  y: number;
  frame: FrameWay;
}

/** Finds what a step names, in the page or any of its frames, and brings it into view. */
export async function locateTarget(agent: DockedBrowserAgent, target: string): Promise<HitTarget | { problem: string }> {
  const number = /^\[?#?(v?\d+)\]?$/i.exec(target.trim())?.[1];
  // Words are sought among what was read, and the page may have gone on since.
  if (!number) {
    const problem = await agent.refreshPageFacts();
    if (problem) return { problem };
  }
  const frames = number ? [agent.lastElementFrames.get(number) ?? []] : agent.lastReadFrames;
  let missing = `There is no "${target}" on this page.`;
  for (const frame of frames) {
    const answer = await callInPage(agent, findTarget, [target], { frame });
    const found: FoundTarget = answer.ok ? (answer.value ?? { problem: "The page gave no answer." }) : { problem: answer.error };
    if (!("problem" in found)) return raiseToPage(agent, { ...found, frame });
    if (!found.isMissing) return found;
    missing = found.problem;
  }
  return { problem: missing };
}

async function raiseToPage(agent: DockedBrowserAgent, found: HitTarget): Promise<HitTarget | { problem: string }> {
  let { x, y } = found;
  for (let depth = found.frame.length; depth > 0; depth -= 1) {
    const place = found.frame[depth - 1] ?? 0;
    const answer = await callInPage(agent, pointInFrame, [place, x, y], { frame: found.frame.slice(0, depth - 1) });
    const point = answer.ok ? (answer.value ?? { problem: "The page gave no answer." }) : { problem: answer.error };
    if ("problem" in point) return point;
    ({ x, y } = point);
  }
  return { ...found, x, y };
}
