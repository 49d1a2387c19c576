import type { PlanDiffLine } from "#plans/blueprint/plan-line-diff.ts";

const linesAround = 2;

/** Only what has changed, with a little around it, and how much of the rest lies between. */
export function foldUnchanged(lines: readonly PlanDiffLine[]): (PlanDiffLine | { type: "skipped"; count: number })[] {
  const isShown = lines.map(() => false);
  lines.forEach(({ type }, index) => {
    if (type !== "unchanged") isShown.fill(true, Math.max(0, index - linesAround), index + linesAround + 1);
  });
  const folded: ReturnType<typeof foldUnchanged> = [];
  lines.forEach((line, index) => {
    const last = folded.at(-1);
    if (isShown[index]) folded.push(line);
    else if (last?.type === "skipped") last.count += 1;
    else folded.push({ type: "skipped", count: 1 });
  });
  return folded;
}
