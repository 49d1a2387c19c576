// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { WorkspaceFacts } from "#common/operations/mission-operations.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import { setShellBridge } from "#platform/shell/shell-bridge.ts";
import { recordDirectorPageAudit, setDirectorStage } from "#projects/director/report/director-records.ts";
import { modulesOfSnapshot } from "../atlas/modules-of-snapshot.ts";
import { missionControlService } from "./mission-control-service.ts";
import { buildMorningStandup, type StandupFacts } from "./morning-standup.ts";

/**
 * With no card pending, this sentence closes the script; only the last row, with 2 cards, replaces
 * it.
 */
const blockers = "Zero blockers are waiting on you.";

// A row gives the facts beyond the name, the script after the greeting, and whether the owner is
// needed. NaN and -2 both count as 0, so that row has no sentence about tests.
it.each<[Partial<StandupFacts>, string, boolean]>([
  [{}, blockers, false],
  [{ testsPassed: 12 }, `All 12 automated tests are green. ${blockers}`, false],
  [{ testsPassed: 12, testsFailed: 1 }, `12 tests passed, with 1 failure needing review. ${blockers}`, true],
  [{ activeBranch: "main", testsPassed: Number.NaN, testsFailed: -2 }, `Branch main is up to date. ${blockers}`, false],
  [{ activeBranch: "cart", activeWorktreeCount: 1 }, `Branch cart is active alongside 1 isolated worktree. ${blockers}`, false],
  [{ qaVerdict: "FAIL" }, `Cross-browser QA flagged regressions in the report. ${blockers}`, true],
  [{ pendingDecisionCardCount: 2 }, "You have 2 decision cards waiting for your approval.", true],
])("briefs on %j", (facts, script, requiresOwnerAttention) => {
  expect(buildMorningStandup({ projectName: " Shop ", ...facts })).toMatchObject({ spokenScript: `Morning standup for Shop. ${script}`, requiresOwnerAttention });
});

it("keeps a standup short", () => {
  const speak = (words: number) => buildMorningStandup({ projectName: "a ".repeat(words - 8) });
  // Nine fixed words stand around the name, so the scripts have 10, 101 and 401 words. At 150 a
  // minute that is 4, 40.4 and 160.4 seconds, held between 5 and 60 and rounded.
  expect([9, 100, 400].map((words) => speak(words).estimatedSpeechSeconds)).toEqual([5, 40, 60]);
  // A cut may fall on a space that is trimmed before the dots, so a little less than 1200 also
  // counts.
  expect(speak(4000).spokenScript).toMatch(/^.{1190,1200}$/);
  const highlights = Array.from({ length: 8 }, (_, index) => `Step ${index}`);
  expect(buildMorningStandup({ projectName: "", highlights }).markdownCard.match(/^- Step/gm)).toHaveLength(6);
});

it("makes places of changed files where the map is out of reach", () => {
  const recentDiffs = Array.from({ length: 20 }, (_, index) => ({ filePath: `src/app/page${index}`, additions: 2, deletions: 1, patch: "" }));
  const cards = modulesOfSnapshot({ atlasModules: [], recentDiffs }, []);
  expect(cards).toHaveLength(12);
  expect(cards[0]).toMatchObject({ title: "page0", route: "/src", planSummary: "+2 / -1 synced live from Home PC" });
  // With neither map nor changes, the very array handed in comes back, not a copy.
  expect(modulesOfSnapshot({ atlasModules: [], recentDiffs: [] }, cards)).toBe(cards);
});

it("follows tests and commits of the project at hand, and forgets those of another", async () => {
  // The `since` of each reading, in the order in which the service asked.
  const asked: (number | undefined)[] = [];
  const commit = { hash: "1", subject: "Paint the button", at: 1 };
  const offered: Partial<ShellBridge> = {
    missionGetWorkspaceFacts: async ({ cwd, since }) => {
      asked.push(since);
      // The commit is told only to one who names a time, so a digest proves that the look was
      // remembered.
      const facts: WorkspaceFacts = { workspacePath: cwd, branchName: cwd.slice(1), recentDiffs: [], commitsSince: since ? [commit] : [] };
      return { ok: true, ...facts };
    },
    atlasReadFourPlans: async ({ cwd }) => {
      // The second box has no space in it and must still count as an open step: 1 of 2 done.
      const content = cwd === "/shop" ? "1) [x] Cart\r\n2) [] Pay" : "";
      const plans = [{ key: "master", fileName: "MASTER_PLAN.md", exists: content !== "", content }];
      return { ok: true, plans, snapshot: { plans } };
    },
  };
  setShellBridge(offered as ShellBridge);
  const { getSnapshot } = missionControlService;
  const project = { projectName: "Shop", projectPath: "/shop" } as Parameters<typeof setDirectorStage>[0];
  const audit = { url: "http://localhost:5173/", healthy: false, errors: [] } as unknown as Parameters<typeof recordDirectorPageAudit>[1];
  // Nobody follows yet, so this only describes the folder; the subscription after it starts the
  // first reading.
  missionControlService.syncWorkspace("/shop", "tea");
  const stop = missionControlService.subscribe(() => {});
  await vi.waitFor(() => expect(getSnapshot()).toMatchObject({ reportTail: { branchName: "shop" }, progress: { build: { doneSteps: 1, totalSteps: 2 } }, catchUpDigest: null }));

  // The service follows these records and describes at once, so nothing has to be awaited here.
  recordDirectorPageAudit(project, audit);
  expect(getSnapshot().progress.qa).toMatchObject({ passedCount: 0, failedCount: 1 });
  // The same address again: its newest audit takes the place of the failed one, giving 1 and 0
  // instead of 1 and 1.
  recordDirectorPageAudit(project, { ...audit, healthy: true });
  setDirectorStage(project, "awaiting_live_approval");
  expect(getSnapshot().progress).toMatchObject({ qa: { passedCount: 1, failedCount: 0 }, build: { pausedAtReviewBeforeLive: true } });

  // Stores the time under this folder. It reaches the bridge only when the folder is read again,
  // after the turn to the other project and back.
  missionControlService.markSeen("/shop");
  missionControlService.syncWorkspace("/other", "tea");
  await vi.waitFor(() => expect(getSnapshot()).toMatchObject({ reportTail: { branchName: "other" }, progress: { qa: { passedCount: 0 } } }));
  missionControlService.syncWorkspace("/shop", "tea");
  await vi.waitFor(() => expect(getSnapshot().catchUpDigest?.items).toEqual(["Paint the button"]));
  // One reading for each turn: the shop before any look, the other project, then the shop with its
  // stored time.
  expect(asked).toEqual([undefined, undefined, expect.any(Number)]);
  // Ends the timer and the listeners. Without followers, the next test's turns to another project
  // describe at once and read nothing.
  stop();
});

it("keeps how a run in several browsers ended with the project that it was for", async () => {
  const { getSnapshot, syncWorkspace } = missionControlService;
  // Read anew in each run, so changing it later steers the second one.
  let loaded = true;
  const offered: Partial<ShellBridge> = {
    qaCrossBrowserRun: async () => {
      // The owner turns away while the run is under way; its verdict must still go to the folder
      // in which it began.
      syncWorkspace("/other", "tea");
      return { ok: true, markdownMatrix: "", summary: "", findings: [{ engine: "chromium", loaded, consoleErrors: [] }] };
    },
  };
  setShellBridge(offered as ShellBridge);
  syncWorkspace("/shop", "tea");
  await missionControlService.runCrossBrowserQa("http://localhost:5173", ["chromium"]);
  // The other project is at hand by now and has had no run of its own.
  expect(getSnapshot().progress.qa.overallVerdict).toBe("IDLE");
  syncWorkspace("/shop", "tea");
  expect(getSnapshot().progress.qa.overallVerdict).toBe("PASS");

  // The server doesn't run.
  loaded = false;
  // No finding has loaded, so nothing was checked and the earlier PASS stays. This run turns to
  // the other project too, hence the way back after it.
  await missionControlService.runCrossBrowserQa("http://localhost:5173", ["chromium"]);
  syncWorkspace("/shop", "tea");
  expect(getSnapshot().progress.qa.overallVerdict).toBe("PASS");
});
