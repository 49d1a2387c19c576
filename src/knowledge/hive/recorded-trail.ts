import { deedsIn } from "#common/prompts/task-words.ts";
import type { RecordedWorkflowStep } from "#turn/loop/workflow-recorder.ts";
import { isAuthOrChallengeWall } from "../sites/auth-wall.ts";
import { canonicalizeUrlForLoop } from "../sites/loop-address.ts";

/** On many sites they tell where a visitor came from. */
const referrers = /(?<=[?&])ref(?:errer)?=[^&#]*/gi;
const passiveTools = new Set(["scroll", "wait"]);
const tellingTools = new Set(["type", "select", "harvest_table"]);

/** One text for all addresses of the same page. */
export function normalizeTrailUrl(address: string): string {
  return canonicalizeUrlForLoop(address.trim().replace(referrers, ""));
}

/** The steps of a turn without its detours and repetitions. */
export function compactRecordedTrail(steps: readonly RecordedWorkflowStep[]): RecordedWorkflowStep[] {
  const kept: RecordedWorkflowStep[] = [];
  const taken = steps.filter(isWorthKeeping);
  for (const step of taken) {
    const start = step.tool === "navigate" ? findDetour(kept, step, step === taken.at(-1)) : -1;
    if (start >= 0) kept.length = start + 1;
    else if (!isRepeated(step, kept.at(-1))) kept.push(step);
  }
  return kept;
}

function isWorthKeeping({ url, tool, domProgressed }: RecordedWorkflowStep): boolean {
  return /^https?:\/\//i.test(url) && !passiveTools.has(tool) && domProgressed && !isAuthOrChallengeWall({ url });
}

/** The step from which the trail has come back to the same page without having done anything; -1 for none. */
function findDetour(kept: readonly RecordedWorkflowStep[], { url }: RecordedWorkflowStep, isEnd: boolean): number {
  const page = normalizeTrailUrl(url);
  const start = kept.findLastIndex((earlier) => normalizeTrailUrl(earlier.url) === page);
  const isDetour = start >= 0 && start < kept.length - 1 && !kept.slice(start + 1).some((step) => mayHaveDone(step, isEnd));
  return isDetour ? start : -1;
}

/** Whoever has approved an order, and looks at the list again at the end, has made no detour, whatever the button is called. */
function mayHaveDone({ tool, url, urlAfter = url, ariaName = "" }: RecordedWorkflowStep, isEnd: boolean): boolean {
  const staysOnPage = normalizeTrailUrl(urlAfter) === normalizeTrailUrl(url);
  return tellingTools.has(tool) || (tool === "click" && ((isEnd && staysOnPage) || deedsIn(ariaName).length > 0));
}

function isRepeated(step: RecordedWorkflowStep, last: RecordedWorkflowStep | undefined): boolean {
  return last?.tool === step.tool
    && normalizeTrailUrl(last.url) === normalizeTrailUrl(step.url)
    && (["exactText", "ariaName", "cssSelector"] as const).every((field) => (last[field] ?? "") === (step[field] ?? ""));
}
