/*
 * Checks what becomes a list: typed lines, JSON, a bare object, and nothing at all.
 */
import { expect, it } from "vitest";
import { entriesIn } from "./entries-in.ts";

// "24." stays, as it is neither 1 nor the next number after 0.
it.each<[unknown, unknown[]]>([
  ["- Pay\n\n* Ship", ["Pay", "Ship"]], ["1. Pay\n2) Ship", ["Pay", "Ship"]], ["24. December: closed\n25. December: closed", ["24. December: closed", "25. December: closed"]],
  ['["Pay"]', ["Pay"]], ['{"step":"Pay"}', [{ step: "Pay" }]], [{ step: "Pay" }, [{ step: "Pay" }]], ["5", ["5"]], ["", []], [null, []],
])("the entries of %j are %j", (given, entries) => {
  expect(entriesIn(given)).toEqual(entries);
});
