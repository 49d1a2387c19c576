import { existsSync, mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import type { SavedPlan } from "#common/operations/plan-operations.ts";
import type { PlanRevision } from "#common/plans/plan-record.ts";
import { openDatabase } from "../data/database.ts";
import { projectFileFamily } from "../projects/project-file-family.ts";
import { planFamily } from "./plan-family.ts";

let dataFolder: string;
let project: string;
let plans: ReturnType<ReturnType<typeof planFamily>>;

beforeEach(async () => {
  dataFolder = realpathSync(mkdtempSync(join(tmpdir(), "daravor-plans-")));
  const data = { path: dataFolder, database: openDatabase(":memory:").database };
  const created = await projectFileFamily(data)().projectsCreate({ name: "shop" });
  project = created.ok ? created.project.path : "";
  plans = planFamily(data)();
  return () => rmSync(dataFolder, { recursive: true, force: true });
});

const revision = (version: number, markdown: string): PlanRevision =>
  ({ version, markdown, changeSummary: "", source: "agent", createdAt: version, checklist: [], comments: [] });

function saved(planId: string, changes: Partial<SavedPlan> & { updatedAt?: number; projectPath?: string; version?: number }): SavedPlan {
  const { updatedAt = 1, projectPath, version = 1, ...rest } = changes;
  return {
    companyEntityId: "acme", planId, revisions: [1], undoneRevisions: [], changed: [], basedOn: 0, ...rest,
    head: {
      planId, sessionId: "s", companyEntityId: "acme", title: planId, version, status: "approved", riskTier: "low", requiresApproval: false,
      topBullets: [], totalSteps: 0, completedSteps: 0, canUndo: true, canRedo: false, createdAt: 1, updatedAt, pinnedInvariants: [],
      ...(projectPath && { projectPath }),
    },
  };
}

test("a plan's revisions are saved one by one, and no window overwrites another's change", async () => {
  expect(await plans.plansSave(saved("a", { changed: [revision(1, "one")] }))).toEqual({ ok: true, change: 1 });
  await plans.plansSave(saved("b", { changed: [revision(1, "other")], updatedAt: 5 }));
  const second = saved("a", { revisions: [1, 2], changed: [revision(2, "two")], basedOn: 1, updatedAt: 9 });
  expect(await plans.plansSave(second)).toEqual({ ok: true, change: 2 });
  expect(await plans.plansSave(saved("a", { changed: [revision(1, "late")], basedOn: 1 }))).toMatchObject({ ok: false, isOutdated: true });
  expect(await plans.plansList({ companyEntityId: "acme" })).toMatchObject({ ok: true, plans: [{ planId: "a", canUndo: true }, { planId: "b" }] });
  expect(await plans.plansList({ companyEntityId: "other" })).toEqual({ ok: true, plans: [] });

  // Undone, then written anew under the same number.
  await plans.plansSave(saved("a", { undoneRevisions: [2], basedOn: 2 }));
  const get = () => plans.plansGet({ companyEntityId: "acme", planId: "a" });
  expect(await get()).toMatchObject({ stored: { change: 3, plan: { revisions: [{ markdown: "one" }], undoneRevisions: [{ markdown: "two" }] } } });
  await plans.plansSave(saved("a", { revisions: [1, 2], changed: [revision(2, "two again")], basedOn: 3 }));
  expect(await get()).toMatchObject({ stored: { plan: { revisions: [{ markdown: "one" }, { markdown: "two again" }], undoneRevisions: [] } } });

  expect(await plans.plansSave(saved("a", { revisions: [1, 7], changed: [revision(1, "half")], basedOn: 4 }))).toMatchObject({ ok: false, isOutdated: false });
  expect(await get()).toMatchObject({ stored: { change: 4, plan: { revisions: [{ markdown: "one" }, {}] } } });

  await plans.plansDelete({ companyEntityId: "acme", planId: "a" });
  expect(await get()).toEqual({ ok: true, stored: null });
  expect(await plans.plansSave(saved("a", { basedOn: 4 }))).toMatchObject({ ok: false, isOutdated: true });
});

test("the project's folder holds the newest text, and a project that is gone loses no plan", async () => {
  const complain = vi.spyOn(console, "error").mockReturnValue();
  const copy = join(project, ".daravor", "plans", "a.md");
  await plans.plansSave(saved("a", { projectPath: project, changed: [revision(1, "one")] }));
  expect(readFileSync(copy, "utf8")).toBe("one");
  expect(await plans.plansSave(saved("a", { projectPath: dataFolder, changed: [revision(1, "two")], basedOn: 1 }))).toMatchObject({ ok: true });
  expect([existsSync(copy), existsSync(join(dataFolder, ".daravor"))]).toEqual([false, false]);
  await plans.plansSave(saved("a", { projectPath: project, basedOn: 2 }));
  expect(readFileSync(copy, "utf8")).toBe("two");
  await plans.plansDelete({ companyEntityId: "acme", planId: "a" });
  expect(existsSync(copy)).toBe(false);
  complain.mockRestore();
});

test("what somebody writes into the copy is told, and not overwritten unread", async () => {
  const copy = join(project, ".daravor", "plans", "a.md");
  const key = { companyEntityId: "acme", planId: "a" };
  await plans.plansSave(saved("a", { projectPath: project, changed: [revision(1, "- [ ] one\n")] }));
  await plans.plansSave(saved("a", { projectPath: project, revisions: [1, 2], changed: [revision(2, "- [ ] one\n- [ ] two\n")], basedOn: 1, version: 2 }));
  const next = (changes = {}) => plans.plansSave(saved("a", { projectPath: project, revisions: [1, 2, 3], changed: [revision(3, "- [ ] three\n")], basedOn: 2, version: 3, ...changes }));

  writeFileSync(copy, "- [ ] one\n- [ ] two\n- [ ] his own\n");
  expect(await next()).toMatchObject({ ok: false, isOutdated: true });
  const { stored } = await plans.plansGet(key);
  expect(stored).toMatchObject({ change: 2, written: "- [ ] one\n- [ ] two\n- [ ] his own\n" });
  expect(await next({ takesIn: stored?.written })).toEqual({ ok: true, change: 3 });
  // Git, or another program, has only put back what stood there before.
  writeFileSync(copy, "- [x] one\r\n");
  expect((await plans.plansGet(key)).stored).not.toHaveProperty("written");
});

test("the copy in the project holds no secret, and a link that the project came with leads it to no other file", async () => {
  const complain = vi.spyOn(console, "error").mockReturnValue();
  const key = "sk-ant-api03-0123456789abcdef0123";
  await plans.plansSave(saved("a", { projectPath: project, changed: [revision(1, `Deploy with ${key}`)] }));
  expect(readFileSync(join(project, ".daravor", "plans", "a.md"), "utf8")).toMatch(/^Deploy with \[REDACTED/);
  expect(await plans.plansGet({ companyEntityId: "acme", planId: "a" })).toMatchObject({ stored: { plan: { revisions: [{ markdown: `Deploy with ${key}` }] } } });

  rmSync(join(project, ".daravor"), { recursive: true });
  mkdirSync(join(project, "docs"));
  mkdirSync(join(project, ".daravor"));
  symlinkSync("../docs", join(project, ".daravor", "plans"));
  writeFileSync(join(project, "docs", "guide.md"), "the owner's");
  expect(await plans.plansSave(saved("guide", { projectPath: project, changed: [revision(1, "one")] }))).toMatchObject({ ok: true });
  await plans.plansDelete({ companyEntityId: "acme", planId: "guide" });
  expect(readFileSync(join(project, "docs", "guide.md"), "utf8")).toBe("the owner's");
  complain.mockRestore();
});
