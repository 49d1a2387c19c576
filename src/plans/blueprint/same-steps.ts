import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { isNamedTime } from "./named-time.ts";
import { withoutPhaseNumber } from "./phase-number.ts";

/** What makes two steps the same, however they are written. */
export function stepKey(label: string): string {
  return wordsIn(label.replace(/^\(plan_step_\d+\)\s*/i, "")).join(" ");
}

/** Of signs alone, no word is left. */
function keyOf(label: string): string {
  return stepKey(label) || label.trim();
}

const joiningWords = new Set(["a", "an", "and", "for", "my", "of", "on", "our", "the", "to", "with", "your"]);

/** "Compare providers" of "Compare providers: price and support", "Order cups" of "Order cups – 500 pieces"; "" where nothing stands behind the name. */
export function nameBeforeMore(text: string): string {
  const end = text.search(/:\s|\s[–—-]\s|\(/);
  return end > 0 ? text.slice(0, end) : "";
}

/** The steps that are called so, however they are written. Models leave words out: "Run tests" is "Run the tests", where only one step can be meant. */
export function stepsNamed<Step extends Pick<PlanChecklistItem, "label">>(steps: readonly Step[], name: string): Step[] {
  const exact = steps.filter(({ label }) => keyOf(label) === keyOf(name));
  const briefly = (words: string) => stepKey(words).split(" ").filter((word) => !joiningWords.has(word)).join(" ");
  const wanted = briefly(name);
  if (exact.length > 0 || !wanted) return exact;
  const brief = steps.filter(({ label }) => briefly(label) === wanted);
  const similar = brief.length > 0 ? brief : steps.filter(({ label }) => briefly(nameBeforeMore(label)) === wanted);
  return similar.length === 1 ? similar : exact;
}

/**
 * The steps of one version with the same ones of another. Plans repeat steps such as "Run the tests": the one of the
 * same phase counts, then that of a phase with another number, then their order.
 */
export function pairSteps(
  steps: readonly PlanChecklistItem[],
  others: readonly PlanChecklistItem[],
): ReadonlyMap<PlanChecklistItem, PlanChecklistItem> {
  const pairs = new Map<PlanChecklistItem, PlanChecklistItem>();
  let [unpaired, free] = [steps, others];
  for (const nameOf of [placeOf, placeWithoutNumber, keyOfStep]) {
    const [wanted, known] = [grouped(unpaired, nameOf), grouped(free, nameOf)];
    for (const [name, alike] of wanted) {
      const same = known.get(name) ?? [];
      // Where some are gone, nobody knows which: one that waits still to be done counts.
      const open = same.length > alike.length ? same.find(({ status }) => status !== "done") : undefined;
      for (const [position, step] of alike.entries()) {
        const other = open ?? same[position];
        if (other && !areOtherTimes(step.phase, other.phase)) pairs.set(step, other);
      }
    }
    unpaired = unpaired.filter((step) => !known.has(nameOf(step)));
    free = free.filter((step) => !wanted.has(nameOf(step)));
  }
  // One version may say more of a step than the other.
  for (const [nameOf, otherNameOf] of [[shortKeyOf, keyOfStep], [keyOfStep, shortKeyOf]] as const) {
    const known = grouped(free, otherNameOf);
    for (const [name, [step, ...rivals]] of grouped(unpaired, nameOf)) {
      const [other, ...others] = known.get(name) ?? [];
      if (name && step && other && rivals.length + others.length === 0 && !areOtherTimes(step.phase, other.phase)) pairs.set(step, other);
    }
  }
  return pairs;
}

/** Who has paid the rent under "December" has yet to pay it under "January". */
function areOtherTimes(phase: string, other: string): boolean {
  return phase !== other && isNamedTime(phase) && isNamedTime(other);
}

/** Ticks the steps of a new text that were done in the one before. */
export function carryOverChecklistProgress(
  checklist: readonly PlanChecklistItem[] = [],
  previous: readonly PlanChecklistItem[] = [],
): PlanChecklistItem[] {
  const before = pairSteps(checklist, previous);
  return checklist.map((step) => (step.status === "pending" && before.get(step)?.status === "done" ? { ...step, status: "done" } : step));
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
  return keyOf(label);
}

function shortKeyOf({ label }: PlanChecklistItem): string {
  return stepKey(nameBeforeMore(label));
}

function placeOf(step: PlanChecklistItem): string {
  return `${step.phase}\n${keyOfStep(step)}`;
}

function placeWithoutNumber(step: PlanChecklistItem): string {
  return placeOf({ ...step, phase: withoutPhaseNumber(step.phase) });
}
