import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { isRecord } from "#common/is-record.ts";

const otherWords: Record<ChecklistStep["status"], string> = {
  done: "true complete completed finished checked ticked x ✓ ✅",
  in_progress: "active started doing current",
  pending: "false todo to_do open not_started unchecked",
  failed: "error",
};
const byWord = new Map(Object.entries(otherWords).flatMap(([status, words]) => words.split(" ").map((word) => [word, status] as const)));
const box = /^(?:[-*]\s{1,9})?\[([ x])\]\s{1,9}/i;

/** Models know other checklists too: "completed" is done. */
export function asStepStatus(written: unknown): unknown {
  const word = String(written).trim().toLowerCase().replaceAll(/[\s-]+/g, "_");
  return byWord.get(word) ?? word;
}

/** A step with its status under its own name: "- [x] Buy tea" and { checked: true } are done. */
export function asStep(written: unknown): unknown {
  if (typeof written === "string") {
    const [mark, tick] = box.exec(written) ?? [];
    return mark ? { step: written.slice(mark.length), status: tick === " " ? "pending" : "done" } : written;
  }
  if (!isRecord(written)) return written;
  const { status, done, completed, checked } = written;
  const given = status ?? done ?? completed ?? checked;
  return given === undefined ? written : { ...written, status: asStepStatus(given) };
}

/** Plans repeat steps such as "Run the tests": of those that are called alike, the first that isn't done is meant, and who takes one back means the last that was begun. */
export function stepToMove<Step extends { status: string }>(alike: readonly Step[], next: ChecklistStep["status"]): Step | undefined {
  const meant = next === "pending" ? alike.findLast(({ status }) => status !== "pending") : alike.find(({ status }) => status !== "done");
  return meant ?? alike[0];
}
