/*
 * Checks the sum taken from a Mac's memory report, and that other text gives undefined instead of
 * a number.
 */
import { expect, it } from "vitest";
import { readPageCounts } from "./free-memory.ts";

it("counts what a Mac gives up at once as free", () => {
  const report = `Mach Virtual Memory Statistics: (page size of 16384 bytes)
Pages free:                                5000.
Pages active:                            400000.
Pages inactive:                          390000.
Pages speculative:                         5000.
Pages throttled:                              0.
`;
  // 5,000 free, 390,000 inactive and 5,000 speculative pages make 400,000. Active ones are left
  // out.
  expect(readPageCounts(report)).toBe(400_000 * 16_384);
  expect(readPageCounts("vm_stat: failed")).toBeUndefined();
});
