/*
 * Runs the operations on a section's plans with real files in a prepared project, from the family
 * down to what lies on disk. The steps of a test build on each other: the versions, hashes and
 * links that one leaves are what the next one meets.
 */
import { readFileSync, rmSync, symlinkSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { data, prepareEmptyProject, project, write } from "../../tests/world/projects/empty-project.ts";
import type { PageWindow } from "../operations/operation-family.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { sectionPlanFamily } from "./section-plan-family.ts";

prepareEmptyProject();

function operations() {
  const family = sectionPlanFamily({
    projects: new ProjectRegistry(data.database, data.path), hideSecrets: async (text) => text.replaceAll("hunter2", "•••"),
  });
  // The family takes no notice of its window, so an empty object will do.
  return family({} as PageWindow) as Required<ReturnType<typeof family>>;
}

it("keeps each plan of a section as it was, without secrets, and names the files that have changed since", async () => {
  write({ "cart.ts": "one", "total.ts": "one" });
  const { atlasArchiveSectionPlan, "studio:section-plan-save": save, "studio:section-plan-list": list, "studio:section-merkle-drift": drift } = operations();
  const cart = { cwd: project, slug: "cart" };
  // coupon.ts doesn't exist yet, and the last path leads out of the project, so it is never hashed
  // and can't appear among the changed files.
  const scopedFiles = ["cart.ts", "total.ts", "coupon.ts", "../../studio.db"];
  // With no plan there is nothing to compare: the version is 0 and no file is hashed.
  expect(await drift({ ...cart, scopedFiles })).toMatchObject({ ok: true, drifted: false, latestVersion: 0, changedFiles: [] });

  const key = `sk_live_${"4eC39HqLyjWDarjtT1zdp7dc"}`;
  expect(await save({ ...cart, title: "Cart", route: "/cart", markdown: `# Cart\nhunter2 ${key}`, scopedFiles })).toMatchObject({
    ok: true, record: { version: 1, title: "Cart", relPath: ".daravor/section-plans/cart/v1.md" },
  });
  const first = readFileSync(join(project, ".daravor/section-plans/cart/v1.md"), "utf8");
  expect(first).toMatch(/^# Cart\n••• \[REDACTED_\w+\]$/);
  expect(await drift({ ...cart, scopedFiles })).toMatchObject({ drifted: false, latestVersion: 1, badgeText: "As in plan v1" });

  write({ "cart.ts": "two", "coupon.ts": "new" });
  rmSync(join(project, "total.ts"));
  // Only cart.ts is asked for, but findDrift adds the files in the plan's notes. cart.ts has
  // another hash, total.ts is gone, and coupon.ts went from "" to a hash, which makes 3.
  expect(await drift({ ...cart, scopedFiles: ["cart.ts"] })).toMatchObject({
    drifted: true, latestVersion: 1, badgeText: "3 files changed since plan v1", changedFiles: ["cart.ts", "total.ts", "coupon.ts"],
  });
  await atlasArchiveSectionPlan({ cwd: project, sectionSlug: "cart", sectionTitle: "Cart / Total", markdown: "# Total", summary: "", exclusiveFiles: ["cart.ts"] });
  expect(await list(cart)).toMatchObject({ ok: true, versions: [{ version: 2, title: "Cart / Total" }, { version: 1 }] });
  expect(readFileSync(join(project, ".daravor/section-plans/cart/v1.md"), "utf8")).toBe(first);
});

it("writes no plan over a link out of the project, or under a name that leads there", async () => {
  const { "studio:section-plan-save": save } = operations();
  const plan = { cwd: project, title: "", route: "", markdown: "# Cart", scopedFiles: [] };
  expect(await save({ ...plan, slug: "../../cart" })).toMatchObject({ ok: true, record: { relPath: ".daravor/section-plans/-cart/v1.md" } });
  // With no Latin letter or digit left, the name falls back to the letters of its own script.
  expect(await save({ ...plan, slug: "商品" })).toMatchObject({ record: { relPath: ".daravor/section-plans/商品/v1.md" } });
  rmSync(join(project, ".daravor"), { recursive: true });
  // Saving has to fail before any folder is made behind the link.
  symlinkSync(tmpdir(), join(project, ".daravor"));
  expect(await save({ ...plan, slug: "cart" })).toMatchObject({ ok: false });
});
