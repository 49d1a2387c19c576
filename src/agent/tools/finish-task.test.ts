// @vitest-environment happy-dom
import { beforeEach, describe, expect, it, vi } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import { changeMissionLedger } from "#conversation/ledger/mission-ledger.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { interpretFinishTaskRejection } from "#conversation/session/turn-goal.ts";
import { runArchitectReview } from "#plans/reviews/run-architect-review.ts";
import { getShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { finishTask } from "./finish-task.ts";

vi.mock("#platform/shell/shell-bridge.ts", { spy: true });
vi.mock("#plans/reviews/run-architect-review.ts");

const complete = vi.spyOn(botManager, "completeActiveTask").mockResolvedValue("");
const logActivity = vi.fn();
const accepted = { allowed: true, reason: "", silentSaveHoldIssued: false };
const finishWith = async (claim = accepted) =>
  resultOf(await finishTask({ tool: "finish_task", summary: "Done." }, {
    getShellBridge, logActivity, signal: new AbortController().signal, task: currentTask(), validateFinishTaskClaim: () => claim,
  } as unknown as ExtendedToolContext));
const finish = async (claim = accepted) => (await finishWith(claim)).text;

beforeEach(() => vi.clearAllMocks());

it("goes on with a task whose end is not believed", async () => {
  const observation = await finish({ allowed: false, reason: "Nothing was saved.", silentSaveHoldIssued: false });
  expect(interpretFinishTaskRejection({ observation })).toMatchObject({ rejected: true, rejectionReason: "Nothing was saved." });
  expect(logActivity).toHaveBeenCalledWith("finish_task", "Rejected premature finish_task claim: Nothing was saved.", { status: "blocked" });
  expect(complete).not.toHaveBeenCalled();
  expect(await finish()).toBe("[✅ ACTIVE_TASK.md COMPLETED]: Done.");
  expect(complete).toHaveBeenCalledWith("Done.");
});

describe("changed code is reviewed first", () => {
  let changes = { filesTouched: ["a.ts", "b.md"], diffPreview: "" };
  const review = (text: string) =>
    vi.mocked(runArchitectReview).mockResolvedValue({
      ok: true, text, provider: "gemini", model: "argon", reviewId: "r", costUsd: 0.01, cachedTokens: 5, missionCallCount: 2,
    });

  beforeEach(() => {
    vi.mocked(getShellBridge).mockReturnValue({ coderAuditGitDiff: async () => ({ ok: true, ...changes }) } as unknown as ShellBridge);
    vi.spyOn(projectHub, "getActiveProject").mockReturnValue({ path: "/work/tea" } as ReturnType<typeof projectHub.getActiveProject>);
    changeMissionLedger(getTurnSessionId(), (ledger) => ({ ...ledger, goalSummary: "Fix the cart and have Gemini check it" }));
  });

  it("and what is wrong with it keeps the task open, once for the same changes", async () => {
    changes = { ...changes, diffPreview: "+ a line that breaks the cart" };
    review("**Verdict**: needs_fix\nThe cart is broken.");
    const observation = await finish();
    expect(observation).toMatch(/CAUGHT REGRESSIONS \(\$0\.0100 • call 2\/3 — FIX BEFORE FINISHING\)\]:\n\n\*\*Verdict\*\*: needs_fix\nThe cart is broken\.\n\nApply/);
    expect(interpretFinishTaskRejection({ observation }).rejected).toBe(true);
    expect(vi.mocked(runArchitectReview).mock.lastCall?.[0].dynamicPayload).toBe(`MODIFIED CODE FILES: a.ts\n\nGIT DIFF:\n${changes.diffPreview}`);
    expect(complete).not.toHaveBeenCalled();
    changes = { ...changes, diffPreview: `${changes.diffPreview}\ndiff --git a/docs/audit.md b/docs/audit.md\n+ The cart is broken.` };
    expect(await finish()).toContain("COMPLETED");
    expect(runArchitectReview).toHaveBeenCalledOnce();
    review("VERDICT: APPROVED");
    for (const path of ["/work/oak", "/work/tea"]) {
      vi.spyOn(projectHub, "getActiveProject").mockReturnValue({ path } as ReturnType<typeof projectHub.getActiveProject>);
      await finish();
    }
    expect(runArchitectReview).toHaveBeenCalledTimes(2);
  });

  it("or the owner hears why nobody has done it", async () => {
    changes = { ...changes, diffPreview: "+ a line that nobody looks at" };
    vi.mocked(runArchitectReview).mockResolvedValue({ ok: false, error: "No key is saved for Gemini." });
    expect(await finishWith()).toMatchObject({ outcome: "done", reason: "Nobody has reviewed the code: No key is saved for Gemini." });
    review("VERDICT: NEEDS_FIX");
    expect(await finish()).toContain("FIX BEFORE FINISHING");
  });

  it.each([
    [{ filesTouched: ["a.ts"], diffPreview: "+ a line with a small flaw" }, 1],
    [{ filesTouched: ["README.MD"], diffPreview: "+ a line that explains it all" }, 0],
    [{ filesTouched: ["a.ts"], diffPreview: " + 1 " }, 0],
  ])("%o needs %i review", async (given, reviews) => {
    changes = given;
    review("VERDICT: WARNINGS");
    expect(await finish()).toContain("COMPLETED");
    expect(runArchitectReview).toHaveBeenCalledTimes(reviews);
  });
});
