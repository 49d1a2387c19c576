/*
 * Turns a plan's Markdown into a title, a few bullets, a checklist and counts of impact marks, and
 * writes statuses back into the checkboxes. Both directions get their lines from readPlanLines, so
 * the nth entry of the checklist belongs to the nth step line of the same text. Parsing is one
 * pass over the lines; a second look at them follows only if no bullet was found.
 */
import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { linesOf, readPlanLines } from "./plan-lines.ts";

interface ParsedBlueprint {
  title: string;
  /** What a card says of the plan: three at most. */
  topBullets: string[];
  checklist: PlanChecklistItem[];
  fileImpactCounts: { newCount: number; modifyCount: number; deleteCount: number };
}

const mostBullets = 3;
const bullet = /^[-*•]\s+(.*)$/;
const impactMark = /^\[(?:new|modify|delete)\]/i;

/** A title that is given goes before the one in the text. */
export function parseBlueprintMarkdown(markdown = "", titleHint = ""): ParsedBlueprint {
  // Trimming lets the patterns anchored at the line's start match indented bullets too. The
  // checkbox writer below doesn't trim, as it has to give the indentation back.
  const lines = readPlanLines(linesOf(markdown).map((line) => line.trim()));
  const checklist: PlanChecklistItem[] = [];
  const topBullets: string[] = [];
  const fileImpactCounts = { newCount: 0, modifyCount: 0, deleteCount: 0 };
  let title = titleHint.trim();
  let phase = "General";

  for (const read of lines) {
    if (read.kind === "fence" || read.kind === "code") continue;
    if (read.kind === "heading") {
      phase = read.text.replace(/[*`]/g, "").trim();
      // Only the first such heading counts, and only without a hint. The phase, in contrast,
      // follows headings of every level read, the title included.
      if (read.level <= 2) title ||= phase;
      continue;
    }
    const { line } = read;
    // Lines are counted, not marks: two [NEW] in one line add 1. Step lines count as well.
    if (/\[new\]/i.test(line)) fileImpactCounts.newCount += 1;
    if (/\[modify\]/i.test(line)) fileImpactCounts.modifyCount += 1;
    if (/\[delete\]/i.test(line)) fileImpactCounts.deleteCount += 1;
    if (read.kind === "step") {
      const label = firstCharacters(oneLine(read.label), 220);
      checklist.push({ id: `plan_step_${checklist.length + 1}`, phase, label, status: read.status });
    } else if (topBullets.length < mostBullets) {
      const text = withoutMarks(bullet.exec(line)?.[1] ?? "");
      if (text.length >= 12 && !impactMark.test(text)) topBullets.push(firstCharacters(text, 140));
    }
  }

  if (topBullets.length === 0) {
    const sentences = lines.filter(({ kind, line }) => kind === "text" && line.length >= 18 && !/^[#|>]/.test(line))
      .map(({ line }) => bullet.exec(line)?.[1] ?? line);
    const next = checklist.find(({ status }) => status !== "done") ?? checklist[0];
    // A line that starts with an impact mark is the last resort, after a plain sentence and the
    // next unfinished step.
    const first = sentences.find((sentence) => !impactMark.test(sentence)) ?? next?.label ?? sentences[0];
    if (first) topBullets.push(firstCharacters(withoutMarks(first), 140));
  }
  return { title: firstCharacters(title || "Implementation Blueprint", 120), topBullets, checklist, fileImpactCounts };
}

function withoutMarks(text: string): string {
  return oneLine(text.replace(/\*\*([^*]+)\*\*/g, "$1").replace(/`([^`]+)`/g, "$1"));
}

/** Writes the steps' status into the boxes of the text. Boxes beyond the list stay as they are. */
export function rewritePlanCheckboxes(markdown = "", checklist: readonly PlanChecklistItem[] = []): string {
  let position = 0;
  return readPlanLines(linesOf(markdown))
    .map((read) => {
      // The position moves on for step lines only; moving it for other lines would put statuses
      // into the wrong boxes.
      const status = read.kind === "step" ? checklist[position++]?.status : undefined;
      return read.kind === "step" && status ? `${read.before}${boxMarks[status]}${read.after}` : read.line;
    })
    .join("\n");
}

/**
 * The reader also takes "/" and "-" for work in progress, so a rewritten "[/]" of that status
 * becomes "[~]".
 */
export const boxMarks = { done: "x", in_progress: "~", pending: " " } as const;
