import type { PlanChecklistItem } from "#common/plans/plan-record.ts";

/**
 * The steps of one version with the same ones of another. A plan may repeat "Run the tests": each of them has at most
 * one partner, of its own phase where there is one.
 */
export function pairSteps(
  steps: readonly PlanChecklistItem[],
  others: readonly PlanChecklistItem[],
): ReadonlyMap<PlanChecklistItem, PlanChecklistItem> {
  const pairs = new Map<PlanChecklistItem, PlanChecklistItem>();
  const free = new Set(others);
  for (const nameOf of [inItsPhase, anywhere]) {
    const byName = new Map<string, PlanChecklistItem[]>();
    for (const other of free) {
      const alike = byName.get(nameOf(other));
      if (alike) alike.push(other);
      else byName.set(nameOf(other), [other]);
    }
    for (const step of steps) {
      const other = pairs.has(step) ? undefined : byName.get(nameOf(step))?.shift();
      if (!other) continue;
      pairs.set(step, other);
      free.delete(other);
    }
  }
  return pairs;
}

const inItsPhase = ({ phase, label }: PlanChecklistItem) => `${phase}\n${label}`;
const anywhere = ({ label }: PlanChecklistItem) => label;
