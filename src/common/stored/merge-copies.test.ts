/*
 * Checks that copies of a record, changed apart, merge to the same result whichever comes first.
 * Each case changes one starting plan twice through `noteChanges`, at set times, and merges both
 * ways. The last test covers records that start from nothing or carry only `updatedAt`.
 */
import { expect, it, vi } from "vitest";
import { mergeCopies, noteChanges, type SharedRecord } from "./merge-copies.ts";

interface Plan extends SharedRecord {
  name?: string;
  updatedAt?: number;
  /**
   * The `id` lets entries merge one by one; without it, the whole list would count as one value.
   */
  steps?: { id: string; status?: string }[];
  chats?: string[];
  place?: Record<string, number | undefined>;
}
/**
 * Has no `partTimes`, so all of it counts as changed at 5, before both edits.
 */
const plan: Plan = { name: "Shop", updatedAt: 5, steps: [{ id: "a" }, { id: "b" }, { id: "c" }], chats: ["s1"], place: { x: 1, y: 1 } };
/**
 * Times are dropped, as the cases expect only contents.
 */
const without = ({ partTimes: _times, updatedAt: _time, ...fields }: Plan) => fields;
const step = (id: string, status?: string) => ({ id, ...(status && { status }) });

it.each<[string, (copy: Plan) => Plan, (copy: Plan) => Plan, Plan]>([
  ["two fields", (copy) => ({ ...copy, name: "Tea" }), (copy) => ({ ...copy, place: { x: 1, y: 2 } }), { ...plan, name: "Tea", place: { x: 1, y: 2 } }],
  ["two entries of a list", (copy) => ({ ...copy, steps: [step("a", "done"), step("b"), step("c")] }), (copy) => ({ ...copy, steps: [step("a"), step("b", "done"), step("c")] }),
    { ...plan, steps: [step("a", "done"), step("b", "done"), step("c")] }],
  ["new entries, and one that goes", (copy) => ({ ...copy, chats: ["s2", "s1"], steps: [step("a"), step("c")] }), (copy) => ({ ...copy, chats: ["s1", "s3"], steps: [step("a"), step("b"), step("d"), step("c")] }),
    { ...plan, chats: ["s2", "s1", "s3"], steps: [step("a"), step("d"), step("c")] }],
  ["an order, and an entry", (copy) => ({ ...copy, steps: [step("c"), step("a"), step("b")] }), (copy) => ({ ...copy, steps: [step("a", "done"), step("b"), step("c")] }),
    { ...plan, steps: [step("c"), step("a", "done"), step("b")] }],
  ["the same field, the later one stands", (copy) => ({ ...copy, name: "Tea" }), (copy) => ({ ...copy, name: "Coffee" }), { ...plan, name: "Coffee" }],
  ["an entry that another copy has deleted before", (copy) => ({ ...copy, steps: [step("a"), step("b")] }), (copy) => ({ ...copy, steps: [step("a"), step("b"), step("c", "done")] }),
    { ...plan, steps: [step("a"), step("b"), step("c", "done")] }],
])("keeps what two windows change at once: %s", (_case, changeHere, changeThere, expected) => {
  vi.useFakeTimers({ now: 10 });
  const here = noteChanges(plan, changeHere(plan));
  // The second change is later, so "Coffee" at 20 beats "Tea" at 10 in both directions.
  vi.setSystemTime(20);
  const there = noteChanges(plan, changeThere(plan));
  vi.useRealTimers();
  for (const merged of [mergeCopies(here, there), mergeCopies(there, here)]) {
    expect(without(merged)).toEqual(without(expected));
    // Whatever comes once more, or late, changes nothing.
    for (const copy of [here, there, plan]) expect(mergeCopies(merged, copy)).toBe(merged);
  }
});

it("joins lists that two browsers have begun, and takes a newer record of an older version as a whole", () => {
  // With nothing before, each entry gets its own time, so neither list replaces the other.
  const [one, other] = [noteChanges<Plan>(undefined, { chats: ["s1"] }), noteChanges<Plan>(undefined, { chats: ["s2"], name: "Tea" })];
  for (const merged of [mergeCopies(one, other), mergeCopies(other, one)]) expect(without(merged)).toEqual({ chats: ["s1", "s2"], name: "Tea" });
  expect(mergeCopies(plan, { name: "Old", updatedAt: 4 })).toBe(plan);
  // Fields that the newer record lacks count as removed at 6, so `steps`, `chats` and `place` go.
  expect(without(mergeCopies(plan, { name: "New", updatedAt: 6 }))).toEqual({ name: "New" });
});
