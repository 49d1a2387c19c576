/*
 * Checks which plan a folder gets when the company's active plan may belong to another project.
 */
import { expect, it } from "vitest";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { planOfFolder } from "./plan-of-folder.ts";

it("a project has its own plan at work, whatever its company has before it", () => {
  const plans = [["shop", "/tea/shop"], ["blog", "/tea/blog"], ["talk", undefined]].map(([planId, projectPath]) => ({ planId, projectPath }) as PlanSummary);
  const at = (folder: string) => planOfFolder({ plans, activePlanId: "shop" }, folder)?.planId;
  // "/tea/new" has no plan of its own and "shop" is filtered out, so "talk", without a folder, is
  // taken.
  expect([at("/tea/shop/"), at("/tea/blog"), at("/tea/new")]).toEqual(["shop", "blog", "talk"]);
});
