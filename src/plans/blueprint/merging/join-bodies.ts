import { parseBlueprintMarkdown, rewritePlanCheckboxes } from "../parse-blueprint.ts";
import { linesOf, readPlanLines } from "../plan-lines.ts";
import { stepKey } from "../same-steps.ts";

/** Two texts of one section as one. What stands in both is written once, and is done when it was in one of them. */
export function joinBodies(first: string, second: string): string {
  const { checklist } = parseBlueprintMarkdown(first);
  const { checklist: others } = parseBlueprintMarkdown(second);
  const known = new Set(checklist.map(keyInPhase));
  const done = new Set(others.filter(({ status }) => status === "done").map(keyInPhase));
  const joined = rewritePlanCheckboxes(first, checklist.map((step) => (done.has(keyInPhase(step)) ? { ...step, status: "done" } : step)));

  const blocks = new Set(blocksOf(first));
  const isKnown = others.map((step) => known.has(keyInPhase(step)));
  const added = blocksOf(withoutSteps(second, isKnown, new Set(linesOf(first)))).filter((block) => isHeading(block) || hasSteps(block) || !blocks.has(block));
  // A heading stays for what is new under it.
  const kept = added.filter((block, index) => !isHeading(block) || !isHeading(added[index + 1] ?? "#"));
  return [joined, ...kept].filter(Boolean).join("\n\n");
}

/** Each phase of a plan may end with "Run the tests". */
function keyInPhase({ phase, label }: { phase: string; label: string }): string {
  return `${stepKey(phase)}\n${stepKey(label)}`;
}

/** Paragraphs, lists, tables and code, as blank lines part them. */
function blocksOf(text: string): string[] {
  const blocks: string[][] = [[]];
  for (const { kind, line } of readPlanLines(linesOf(text))) {
    if (line.trim() || kind === "code") blocks.at(-1)?.push(line);
    else blocks.push([]);
  }
  return blocks.filter((block) => block.length > 0).map((block) => block.join("\n"));
}

function isHeading(block: string): boolean {
  return /^\s*#+(?:\s|$)/.test(block);
}

function hasSteps(block: string): boolean {
  return readPlanLines(linesOf(block)).some(({ kind }) => kind === "step");
}

/** Leaves out the steps that the other text has, and what both say under them. */
function withoutSteps(text: string, isKnown: readonly boolean[], otherLines: ReadonlySet<string>): string {
  let position = 0;
  let isUnderKnown = false;
  return readPlanLines(linesOf(text)).filter(({ kind, line }) => {
    if (kind === "step") isUnderKnown = isKnown[position++] ?? false;
    else isUnderKnown &&= /^\s+\S/.test(line);
    return !isUnderKnown || (kind !== "step" && !otherLines.has(line));
  }).map(({ line }) => line).join("\n");
}
