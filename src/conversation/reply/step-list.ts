/*
 * Turns the text of a reply into at most twelve steps, each with a title and a status. Text that
 * opens with a bracket is tried as JSON first; where that gives no array, the text is read line by
 * line, and lines of no known form drop out.
 */
import type { LiveProgressStep } from "./live-progress.ts";

const maxSteps = 12;
const checklistLine = /^[-*]\s*\[([xX~>* ])\]\s*(.+)$/;
const numberedLine = /^\d+\.\s+(.+)$/;

/** Reads the step list that a model wrote into its reply: a JSON list, or checklist and numbered lines. */
export function parseStepList(text: string): LiveProgressStep[] {
  // A JSON array without usable items gives an empty list, not null, so `??` doesn't go on to the
  // lines.
  const steps = readJsonSteps(text.trim()) ?? text.split("\n").flatMap(readStepLine);
  return steps.slice(0, maxSteps);
}

function readJsonSteps(text: string): LiveProgressStep[] | null {
  if (!text.startsWith("[")) return null;
  try {
    const items: unknown = JSON.parse(text);
    return Array.isArray(items) ? items.flatMap(readJsonStep) : null;
  } catch {
    return null;
  }
}

function readJsonStep(item: { title?: unknown; label?: unknown; status?: unknown } | null): LiveProgressStep[] {
  const title = [item?.title, item?.label].map((value) => (typeof value === "string" ? value.trim() : "")).find(Boolean);
  return title ? [{ title, status: readStatus(item?.status) }] : [];
}

function readStatus(status: unknown): LiveProgressStep["status"] {
  switch (String(status).toLowerCase()) {
    case "done":
    case "completed":
      return "done";
    case "in_progress":
    case "running":
      return "in_progress";
    default:
      return "pending";
  }
}

function readStepLine(line: string): LiveProgressStep[] {
  // `- [x] Build` gives `x` and "Build", thus done; `- [ ] Ship` is pending, and `~`, `>` or `*`
  // mean in progress.
  const [, mark = "", title] = checklistLine.exec(line.trim()) ?? [];
  if (title) return [{ title, status: statusOfMark(mark) }];
  const [, numbered] = numberedLine.exec(line.trim()) ?? [];
  return numbered ? [{ title: numbered, status: "pending" }] : [];
}

function statusOfMark(mark: string): LiveProgressStep["status"] {
  if (mark === " ") return "pending";
  return mark.toLowerCase() === "x" ? "done" : "in_progress";
}
