import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { withoutPhaseNumber } from "./phase-number.ts";

/** What makes two steps the same, however they are written. */
export function stepKey(label: string): string {
  return wordsIn(label.replace(/^\(plan_step_\d+\)\s*/i, "")).join(" ");
}

const joiningWords = new Set(["a", "an", "and", "for", "my", "of", "on", "our", "the", "to", "with", "your"]);

/** The steps that are called so, however they are written. Models leave words out: "Run tests" is "Run the tests", where only one step can be meant. */
export function stepsNamed<Step extends Pick<PlanChecklistItem, "label">>(steps: readonly Step[], name: string): Step[] {
  // Of signs alone, no word is left.
  const keyOf = (words: string) => stepKey(words) || words.trim();
  const exact = steps.filter(({ label }) => keyOf(label) === keyOf(name));
  const briefly = (words: string) => stepKey(words).split(" ").filter((word) => !joiningWords.has(word)).join(" ");
  const wanted = briefly(name);
  const similar = exact.length > 0 || !wanted ? [] : steps.filter(({ label }) => briefly(label) === wanted);
  return similar.length === 1 ? similar : exact;
}

/** Ticks the steps of a new text that were done in the one before. */
export function carryOverChecklistProgress(
  checklist: readonly PlanChecklistItem[] = [],
  previous: readonly PlanChecklistItem[] = [],
): PlanChecklistItem[] {
  const done = new Set<PlanChecklistItem>();
  let [before, now] = [previous, checklist.filter((step) => keyOfStep(step))];
  // Plans repeat steps such as "Run the tests": the one of the same phase counts, then that of a phase with another number, then their order.
  for (const nameOf of [placeOf, placeWithoutNumber, keyOfStep]) {
    const [were, are] = [grouped(before, nameOf), grouped(now, nameOf)];
    for (const [name, steps] of are) {
      const same = were.get(name) ?? [];
      const areAllDone = same.every(hasEnded);
      for (const [position, step] of steps.entries()) {
        const was = same[position];
        if (was && (same.length > steps.length ? areAllDone : hasEnded(was))) done.add(step);
      }
    }
    before = before.filter((step) => !are.has(nameOf(step)));
    now = now.filter((step) => !were.has(nameOf(step)));
  }
  return checklist.map((step) => (step.status === "pending" && done.has(step) ? { ...step, status: "done" } : step));
}

function hasEnded({ status }: PlanChecklistItem): boolean {
  return status === "done";
}

function grouped(steps: readonly PlanChecklistItem[], nameOf: (step: PlanChecklistItem) => string): Map<string, PlanChecklistItem[]> {
  const groups = new Map<string, PlanChecklistItem[]>();
  for (const step of steps) {
    const name = nameOf(step);
    const group = groups.get(name);
    if (group) group.push(step);
    else groups.set(name, [step]);
  }
  return groups;
}

function keyOfStep({ label }: PlanChecklistItem): string {
  return stepKey(label);
}

function placeOf(step: PlanChecklistItem): string {
  return `${step.phase}\n${keyOfStep(step)}`;
}

function placeWithoutNumber(step: PlanChecklistItem): string {
  return placeOf({ ...step, phase: withoutPhaseNumber(step.phase) });
}
