import { boxMarks } from "#plans/blueprint/parse-blueprint.ts";
import { linesOf, readPlanLines, type PlanLine } from "#plans/blueprint/plan-lines.ts";

export interface PlanSection {
  /** Stays the same while the text around it changes. */
  key: string;
  text: string;
  /** How many steps stand before it. */
  stepsBefore: number;
}

/** From there on, a section is cut at the next blank line. */
const longSection = 80;

/** Cuts a plan into parts that are drawn on their own, each line as the Markdown view reads it. */
export function cutPlanIntoSections(markdown: string): PlanSection[] {
  const sections: { heading: string; lines: string[]; stepsBefore: number }[] = [];
  let stepCount = 0;
  for (const read of readPlanLines(linesOf(markdown))) {
    const isHeading = read.kind === "heading" && read.level <= 2;
    const section = sections.at(-1);
    const isFull = section && section.lines.length >= longSection && read.kind === "text" && !read.line.trim();
    if (!section || isHeading || isFull) {
      sections.push({ heading: isHeading ? read.text : (section?.heading ?? ""), lines: [], stepsBefore: stepCount });
    }
    sections.at(-1)?.lines.push(asShown(read));
    if (read.kind === "step") stepCount += 1;
  }

  const timesUsed = new Map<string, number>();
  return sections.map(({ heading, lines: own, stepsBefore }) => {
    const times = timesUsed.get(heading) ?? 0;
    timesUsed.set(heading, times + 1);
    return { key: `${heading} ${times}`, text: own.join("\n"), stepsBefore };
  });
}

function asShown(read: PlanLine): string {
  if (read.kind === "step") return `${read.before.replace("+", "-")}${boxMarks[read.status]}${read.after}`;
  // Only the language: plans also name the file there.
  return read.kind === "fence" ? read.line.replace(/^(\s*`{3,4})`*\s*([\w+#.-]*).*$/, "$1$2") : read.line;
}

/** Which step of the whole plan stands in a line of the section. */
export function stepInLine({ text, stepsBefore }: Omit<PlanSection, "key">, line: number): number | null {
  const read = readPlanLines(linesOf(text));
  if (read[line]?.kind !== "step") return null;
  return stepsBefore + read.slice(0, line).filter(({ kind }) => kind === "step").length;
}
