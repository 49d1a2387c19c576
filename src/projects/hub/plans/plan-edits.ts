import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { nameOf, pointsIn, standsIn } from "./milestones.ts";
import { withUsualHeading } from "./own-list.ts";

interface Point {
  /** Its name, and a number where several are called so. */
  key: string;
  name: string;
  isTicked: boolean;
  place: number;
}
type Points = ReadonlyMap<string, Point>;

/**
 * The steps as somebody has changed them in the master plan since the studio saw it last: renamed, split, moved, taken out or opened again.
 * New points of his own stay his. With `keepsGone`, none is taken out.
 */
export function withEditsIn(known: readonly ChecklistStep[], before: string, now: string, { keepsGone = false } = {}): ChecklistStep[] {
  const steps = withTicksGone(known, before, now);
  const [was, is] = [pointsByKey(before, steps), pointsByKey(now, steps)];
  if (is.size === 0) return steps;
  const keys = keysOf(steps.map(nameOf));
  const newForms = findNewForms(was, is, keys);
  const changed = steps.flatMap((step, index): { step: ChecklistStep; place?: number }[] => {
    const key = keys[index] ?? "";
    const found = is.get(key);
    if (found) return [{ place: found.place, step }];
    // He may have a section of its own for what is done.
    if (!was.has(key) || standsIn(now, step)) return [{ step }];
    const forms = newForms.get(key) ?? [];
    if (forms.length === 0 && keepsGone) return [{ step }];
    return forms.map(({ name, place, isTicked }, part) => {
      const renamed = { ...(isTicked ? step : opened(step)), step: name };
      return { place, step: part === 0 ? renamed : { ...renamed, id: `${step.id}_${part + 1}`, verification: "", status: "pending" } };
    });
  });
  // All is planned anew.
  if (steps.length > 0 && changed.length === 0) return [...is.values()].map(stepOf);
  const inPlan = changed.filter(({ place }) => place !== undefined).toSorted((one, other) => Number(one.place) - Number(other.place));
  return changed.map((entry) => (entry.place === undefined ? entry : (inPlan.shift() ?? entry)).step);
}

/** The steps that were ticked there and aren't any more are open again. */
export function withTicksGone(steps: readonly ChecklistStep[], before: string, now: string): ChecklistStep[] {
  const [was, is] = [pointsByKey(before, steps), pointsByKey(now, steps)];
  const keys = keysOf(steps.map(nameOf));
  return steps.map((step, index) => (was.get(keys[index] ?? "")?.isTicked && is.get(keys[index] ?? "")?.isTicked === false ? opened(step) : step));
}

/** What has taken the place of each step: whatever is called alike, else the only new point where it stood. */
function findNewForms(was: Points, is: Points, stepKeys: readonly string[]): Map<string, Point[]> {
  const gone = [...was.values()].filter(({ key }) => !is.has(key) && stepKeys.includes(key));
  const fresh = [...is.values()].filter(({ key }) => !was.has(key) && !stepKeys.includes(key));
  const forms = new Map<string, Point[]>();
  for (const point of fresh) {
    const [alike] = gone.filter(({ name }) => likeness(name, point.name) > 0).toSorted((one, other) => likeness(other.name, point.name) - likeness(one.name, point.name));
    const neighbour = pointAbove(point, is, was);
    const [there, ...others] = [...gone.filter((other) => pointAbove(other, was, is) === neighbour), ...fresh.filter((other) => pointAbove(other, is, was) === neighbour)];
    const origin = alike ?? (others.length === 1 && others[0] === point ? there : undefined);
    if (origin) forms.set(origin.key, [...(forms.get(origin.key) ?? []), point]);
  }
  return forms;
}

/** How many words they share, where that is half of the shorter one at least. */
function likeness(one: string, other: string): number {
  const [words, others] = [new Set(wordsIn(one)), new Set(wordsIn(other))];
  const shared = [...words].filter((word) => others.has(word)).length;
  return shared * 2 >= Math.min(words.size, others.size) ? shared : 0;
}

/** The last one above it that both texts have. */
function pointAbove({ place }: Point, points: Points, others: Points): string | undefined {
  return [...points.values()].findLast((other) => other.place < place && others.has(other.key))?.key;
}

function stepOf({ name, place, isTicked }: Point): ChecklistStep {
  return { id: `milestone_${place + 1}`, step: name, verification: "", status: isTicked ? "done" : "pending" };
}

function opened(step: ChecklistStep): ChecklistStep {
  return step.status === "done" ? { ...step, status: "pending" } : step;
}

function pointsByKey(masterPlan: string, steps: readonly ChecklistStep[]): Points {
  const points = pointsIn(withUsualHeading(masterPlan, steps));
  const keys = keysOf(points.map(({ name }) => name));
  return new Map(points.map((point, place) => [keys[place] ?? "", { ...point, place, key: keys[place] ?? "" }]));
}

/** Plans repeat steps such as "Run the tests". */
function keysOf(names: readonly string[]): string[] {
  return names.map((name, index) => `${name}\n${names.slice(0, index).filter((other) => other === name).length}`);
}
