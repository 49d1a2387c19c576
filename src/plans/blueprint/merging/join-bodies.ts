import { parseBlueprintMarkdown, stepKey } from "../parse-blueprint.ts";
import { linesOf, readPlanLines } from "../plan-lines.ts";

/** Two texts of one section as one. What stands in both is written once. */
export function joinBodies(first: string, second: string): string {
  const known = new Set(blocksOf(first));
  const steps = new Set(parseBlueprintMarkdown(first).checklist.map(({ label }) => stepKey(label)));
  const added = blocksOf(second)
    .filter((block) => isHeading(block) || !known.has(block))
    .map((block) => withoutSteps(block, steps))
    .filter(Boolean);
  // A heading stays for what is new under it.
  const kept = added.filter((block, index) => !isHeading(block) || !isHeading(added[index + 1] ?? "#"));
  return [first, ...kept].filter(Boolean).join("\n\n");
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

function withoutSteps(block: string, known: ReadonlySet<string>): string {
  return readPlanLines(linesOf(block))
    .filter((read) => read.kind !== "step" || !known.has(stepKey(read.label)))
    .map(({ line }) => line)
    .join("\n");
}
