/*
 * Checks the search, the grouping by company and the shown address on a few small entries.
 */
import { expect, it } from "vitest";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { findEntries, groupEntries, siteOf } from "./find-entries.ts";

const entry = (siteName: string, companyName?: string): VaultEntry =>
  ({ id: siteName, siteName, companyName, url: "", username: "", hasPassword: true, notes: "", updatedAt: 0 });

it("shows every entry, also that of a company whose name was mistyped", () => {
  // Both may be used by Oak, so they stand under its name, although Bank carries "Oak Ltd".
  const usable = [entry("Shop"), entry("Bank", "Oak Ltd")];
  const entries = [entry("Mail", "Oka"), ...usable];
  const shown = (search: string) => groupEntries(findEntries(entries, search), { companyName: "Oak", usable })
    .map((group) => [group.company, ...group.entries.map(({ siteName }) => siteName)]);
  // Oak leads because its group is made before any entry is looked at; within it the names are
  // sorted.
  expect(shown("")).toEqual([["Oak", "Bank", "Shop"], ["Oka", "Mail"]]);
  expect(shown("oka")).toEqual([["Oka", "Mail"]]);
  expect(findEntries([entry("Café Süd")], "sud cafe")).toHaveLength(1);
  expect(siteOf({ ...entry("Mill"), url: "https://www.mühle.test/in" })).toBe("mühle.test");
});
