/*
 * Runs the staging functions on the page's own maps, then accepts through a fake shell, and last
 * checks the line comparison. The steps of the first test build on each other, since the maps live
 * as long as the module.
 */
import { expect, it, vi } from "vitest";
import { markInPlanReviewsAppliedLive } from "#plans/reviews/records/review-application.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { computeSideBySideDiff } from "./side-by-side-diff.ts";
import { acceptStagedEdits, getStagedEditDetail, listRepoFiles, listStagedEdits, rejectStagedEdits, stageFileEdit } from "./staged-edits.ts";

vi.mock("#plans/reviews/records/review-application.ts");

const accept = { cwd: "", approvalMode: "ask", humanApproved: false };

it("stages, compares, accepts and drops files also without a shell", async () => {
  const stage = (relPath: string, proposedContent: string) => stageFileEdit({ cwd: "", relPath, proposedContent });
  expect(await stage("a.ts", "one")).toMatchObject({ entry: { status: "new", planId: "default_plan", additions: 1 } });
  await stage("b.ts", "two");
  // An empty list of paths means no file, while a missing one means all of the plan. Nothing is
  // applied, so no review is touched.
  expect(await acceptStagedEdits({ ...accept, relPaths: [] })).toEqual({ ok: true, appliedFiles: [] });
  expect(markInPlanReviewsAppliedLive).not.toHaveBeenCalled();
  expect(await acceptStagedEdits({ ...accept, relPaths: ["a.ts"] })).toEqual({ ok: true, appliedFiles: ["a.ts"] });
  expect(markInPlanReviewsAppliedLive).toHaveBeenCalledWith(expect.objectContaining({ includeApprovedAudits: true }));
  expect((await listStagedEdits({ cwd: "" }))?.map(({ relPath }) => relPath)).toEqual(["b.ts"]);
  // "a.ts" was accepted above and so exists now, which turns "new" into "modified" and makes "one"
  // its original.
  expect(await stage("a.ts", "ONE")).toMatchObject({ entry: { status: "modified" } });
  expect(await getStagedEditDetail({ cwd: "", relPath: "a.ts" })).toMatchObject({ originalContent: "one", stagedContent: "ONE" });
  // The order is that of staging: accepting took "a.ts" out, and staging it again put it behind
  // "b.ts".
  expect(await rejectStagedEdits({ cwd: "" })).toEqual({ ok: true, removed: ["b.ts", "a.ts"] });
  expect(await getStagedEditDetail({ cwd: "", relPath: "a.ts" })).toEqual({ ok: false, error: "Staged file not found." });
  expect(await listRepoFiles({ cwd: "" })).toEqual(["a.ts"]);
});

it("closes the reviews of the company whose files they were, though the owner turns to another one meanwhile", async () => {
  companyOnScreen.update("tea");
  const studioAcceptStaged = async () => {
    // The company changes while the accepting is under way, so "tea" can only come from a read
    // before the wait.
    companyOnScreen.update("bank");
    return { ok: true as const, appliedFiles: ["a.ts"] };
  };
  setShellBridge({ studioAcceptStaged } as Partial<ShellBridge> as ShellBridge);
  await acceptStagedEdits(accept);
  setShellBridge(null);
  expect(markInPlanReviewsAppliedLive).toHaveBeenLastCalledWith(expect.objectContaining({ companyEntityId: "tea" }));
});

it("compares texts line by line", () => {
  // The line ending "\r\n" makes no difference. "b" against "c" is one deletion and one addition,
  // and "d" has nothing beside it, which makes two additions.
  expect(computeSideBySideDiff("a\r\nb", "a\nc\nd")).toMatchObject({
    additions: 2, deletions: 1, sideBySide: [{ leftType: "equal" }, { leftType: "del", rightType: "add" }, { leftLine: null, leftType: "empty", rightLine: 3 }],
  });
});
