// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { recordQaBounceStrike } from "#projects/coder/qa-bounce-strikes.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { createProjectHub } from "../project-hub.ts";
import { elapsedSecondsOf } from "./milestone-clock.ts";

const minute = 60_000;
/**
 * These are set anew for each test; the case of the closed studio also replaces `hub` and `stop`
 * midway.
 */
let hub: ReturnType<typeof createProjectHub>;
let stop: () => void;
let id: string;

/** Git as the host offers it, in a folder of one's own. */
function openShell() {
  // By default each call succeeds: "before-1" is the checkpoint from before the task, "head-1" the
  // commit before the turn and "head-2" the one after it. Tests replace single answers to make git
  // slow or let it fail.
  const shell = {
    checkpointCreate: vi.fn<NonNullable<ShellBridge["checkpointCreate"]>>(async () => ({ ok: true, tag: "before-1", commitShort: "a", currentBranch: "main" })),
    coderCheckRepoQuiescence: vi.fn<NonNullable<ShellBridge["coderCheckRepoQuiescence"]>>(async () => ({ quiescent: true, gitLockPresent: false, headHash: "head-1" })),
    coderAuditGitDiff: vi.fn<NonNullable<ShellBridge["coderAuditGitDiff"]>>(
      async () => ({ ok: true, filesTouched: ["prices.ts"], diffPreview: "+20 %", passed: true, violationCount: 0 }),
    ),
    coderSmartGitSync: vi.fn<NonNullable<ShellBridge["coderSmartGitSync"]>>(
      async () => ({ ok: true, headHash: "head-2", committedFiles: ["prices.ts"], leftFiles: [], greenTag: "green-1" }),
    ),
    checkpointRewind: vi.fn<NonNullable<ShellBridge["checkpointRewind"]>>(
      async ({ targetTag }) => ({ ok: true, restoredFrom: targetTag, currentBranch: "main", undoRef: "undo-2" }),
    ),
    coderGitRollback: vi.fn<NonNullable<ShellBridge["coderGitRollback"]>>(async ({ targetTag }) => ({ ok: true, targetRef: targetTag, headHash: "head-1", undoRef: "undo-1" })),
  };
  // The cast hides that only these six methods exist; any other method of the bridge is undefined
  // here.
  setShellBridge(shell as Partial<ShellBridge> as ShellBridge);
  return shell;
}

/**
 * Looks the project up at each call, so that assertions see the present state and not an object
 * from before an action.
 */
const project = () => {
  const found = hub.getState().projects.find((one) => one.id === id);
  if (!found) throw new Error("The project is gone.");
  return found;
};
const telemetry = () => project().workspaceState.telemetry;
/**
 * The asynchronous variant lets promises settle between timers, which the hub's git calls need.
 * Fractions work: 0.1 is six seconds.
 */
const pass = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * minute);

// The order counts: storage is emptied and the clock faked before the hub is made, so it starts
// without old projects and runs on fake time.
beforeEach(async () => {
  localStorage.clear();
  vi.useFakeTimers({ now: new Date("2026-12-25T08:00:00") });
  hub = createProjectHub();
  stop = hub.start();
  const created = await hub.createNewProject({ name: "Tea" });
  // A failed creation leaves an empty id, and `project()` then throws in the test.
  id = created.ok ? created.project.id : "";
});
afterEach(() => {
  stop();
  // Tests that don't call `openShell` rely on this: they run as if there were no desktop.
  setShellBridge(null);
  vi.useRealTimers();
});

describe("the turn", () => {
  it("goes to the coding agent and back, with what it has changed since", async () => {
    const shell = openShell();
    // Gives the project from `beforeEach` its folder, under the same name. The git calls below are
    // expected with it as their `cwd`.
    await hub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" });
    expect(hub.isVyraWriteBlockedByTurnBaton()).toBe(false);
    const taken = await hub.acquireTurnBatonForCodingAgent({ milestoneTitle: "Raise the discount", summary: "Raise the discount", fullPayload: "To 20 %." });
    expect(taken).toMatchObject({ activeTurnOwner: "CODING_AGENT", activeDirectiveId: expect.stringMatching(/^dir_\d+$/) });
    expect(hub.isVyraWriteBlockedByTurnBaton(id)).toBe(true);
    expect(project()).toMatchObject({ status: "waiting_zerudoravoz", bridgeTranscript: [{ sender: "VYRA_DIRECTOR", fullPayload: "To 20 %.", verificationStatus: "pending" }] });
    expect(telemetry()).toMatchObject({ activeMilestoneTitle: "Raise the discount", currentPhase: "awaiting_coding_agent", watchdogTier: "ON_TRACK" });
    // A second task for an agent at work: what it did for the first one is still its own.
    await hub.acquireTurnBatonForCodingAgent({ milestoneTitle: "Raise the discount" });
    // A second checkpoint would cut off what the agent did for the first task, and the hand-back
    // would no longer see it as the agent's.
    expect(shell.checkpointCreate).toHaveBeenCalledTimes(1);

    // The owner goes on while git is at work.
    shell.coderSmartGitSync.mockImplementationOnce(async () => {
      // These changes land while the hand-back waits for git. A hub that then wrote back the
      // project as it read it before would lose them.
      await hub.setProjectStatus(id, "needs_input");
      await hub.selectOrCreateProjectSubThread(id, "pricing");
      return { ok: true, headHash: "head-2", committedFiles: [], leftFiles: [], greenTag: "green-1" };
    });
    const back = await hub.completeCodingAgentTurnAndReclaimBaton({});
    const since = { cwd: "/tea", sinceTag: "before-1" };
    expect(shell.coderAuditGitDiff).toHaveBeenCalledWith(since);
    // The hand-back commits what changed since the checkpoint, but without a green tag. That comes
    // only when the milestone is finished, and then without a `sinceTag`.
    expect(shell.coderSmartGitSync).toHaveBeenCalledWith({ ...since, tagGreenCheckpoint: false, message: "chore(autopilot): handoff from coding agent" });
    await hub.finishAutopilotMilestone(id);
    expect(shell.coderSmartGitSync).toHaveBeenLastCalledWith({ cwd: "/tea", tagGreenCheckpoint: true, message: "" });
    expect(back).toMatchObject({ ok: true, baton: { activeTurnOwner: "VYRA_DIRECTOR", lastSyncedGitHead: "head-2" } });
    expect(project().workspaceState.threads).toHaveLength(4);
    // The transcript is newest first: the hand-back, then the two hand-offs of the tasks.
    expect(project()).toMatchObject({ status: "in_progress", bridgeTranscript: [
      { sender: "CODING_AGENT", summary: "Coding Agent completed turn (HEAD head-2 • Anti-Stub: PASSED)", filesTouched: ["prices.ts"], verificationStatus: "passed" }, {}, {},
    ] });

    // What changes from now on is the owner's: a second report commits none of it.
    await hub.completeCodingAgentTurnAndReclaimBaton({});
    // The first report used up the checkpoint, so there is no longer a point from which changes
    // would count as the agent's.
    expect(shell.coderSmartGitSync.mock.lastCall?.[0].sinceTag).toBeUndefined();
  });

  it("comes back without a desktop, and with unfinished work", async () => {
    await hub.acquireTurnBatonForCodingAgent({});
    await hub.completeCodingAgentTurnAndReclaimBaton({ projectId: id });
    // With no git to ask, the turn still comes back, but the work is entered as pending and not as
    // passed.
    expect(project().bridgeTranscript[0]).toMatchObject({ summary: "Coding Agent completed turn (HEAD synced • Anti-Stub: not checked)", verificationStatus: "pending" });
    const shell = openShell();
    await hub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" });
    shell.coderAuditGitDiff.mockResolvedValue({ ok: true, filesTouched: [], diffPreview: "", passed: false, violationCount: 2 });
    // Even a sync that throws must not keep the turn with the agent. The failed audit decides the
    // entry: "failed_retry", and no green tag.
    shell.coderSmartGitSync.mockRejectedValue(new Error("gone"));
    await hub.completeCodingAgentTurnAndReclaimBaton({});
    expect(shell.coderSmartGitSync.mock.lastCall?.[0].tagGreenCheckpoint).toBe(false);
    expect(project().bridgeTranscript[0]).toMatchObject({ summary: expect.stringContaining("Anti-Stub: 2 violations"), verificationStatus: "failed_retry" });
    expect(telemetry()).toMatchObject({ lastAntiStubPassed: false, currentPhase: "running_playwright_qa" });
    // An unknown project gives a refusal with an idle baton instead of an exception.
    expect(await hub.completeCodingAgentTurnAndReclaimBaton({ projectId: "unknown" })).toMatchObject({ ok: false, baton: { activeTurnOwner: "IDLE" } });
  });

  it("can be taken back by the owner, who then isn't timed", async () => {
    await hub.acquireTurnBatonForCodingAgent({});
    await pass(5);
    expect(await hub.forceReclaimTurnBaton()).toMatchObject({ activeTurnOwner: "VYRA_DIRECTOR" });
    // Longer than the 20-minute limit, yet the status stays "in_progress": after the owner takes
    // the turn back, the watchdog doesn't halt.
    await pass(30);
    expect(project()).toMatchObject({ status: "in_progress", bridgeTranscript: [{ summary: "🔓 Turn Baton Force-Reclaimed to VYRA_DIRECTOR (Manual Force Reclaim by User)" }, {}] });
    await hub.acquireTurnBatonForCodingAgent({});
    // The five minutes from before still count and the thirty after the reclaim don't. Had they
    // counted, it would be some 2100 seconds instead of about 300.
    expect(elapsedSecondsOf(project().workspaceState, Date.now())).toBeLessThan(6 * 60);
  });
});

describe("what the owner writes to a coding agent himself", () => {
  const words = { id: "br_1", title: "Make the cart blue", text: "" };

  it("gives it the turn until it answers, and neither times it nor ends the milestone at hand", async () => {
    const shell = openShell();
    await hub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" });
    await hub.acquireTurnBatonForCodingAgent({ milestoneTitle: "Discount" });
    await hub.giveTurnForOwnersWords(id, words);
    // The agent is already at a milestone, so the owner's words join that turn, which stays timed.
    // Only a turn given for them alone carries `ownersWords`.
    expect(hub.getTurnBatonState().ownersWords).toBeUndefined();
    await hub.completeCodingAgentTurnAndReclaimBaton({});

    await hub.giveTurnForOwnersWords(id, words);
    expect(hub.isVyraWriteBlockedByTurnBaton()).toBe(true);
    // Three times the limit: a turn for the owner's own words is never rolled back for its length.
    await pass(60);
    expect(shell.coderGitRollback).not.toHaveBeenCalled();
    await hub.endTurnForOwnersWords(id);
    expect(hub.isVyraWriteBlockedByTurnBaton()).toBe(false);
    // The milestone that waited for its test is still there, with its phase unchanged.
    expect(telemetry()).toMatchObject({ activeMilestoneTitle: "Discount", currentPhase: "running_playwright_qa", watchdogTier: "ON_TRACK" });
  });

  it("is what is tested once it delivers", async () => {
    const shell = openShell();
    await hub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" });
    await hub.giveTurnForOwnersWords(id, words);
    await hub.completeCodingAgentTurnAndReclaimBaton({});
    // The owner's request got a checkpoint of its own, so the delivery is measured from there like
    // a milestone's.
    expect(shell.coderSmartGitSync.mock.lastCall?.[0].sinceTag).toBe("before-1");
    // On delivery the request's title becomes the milestone under test, and the baton drops the
    // words.
    expect(telemetry()).toMatchObject({ activeMilestoneTitle: "Make the cart blue", currentPhase: "running_playwright_qa" });
    expect(hub.getTurnBatonState()).toMatchObject({ activeTurnOwner: "VYRA_DIRECTOR", ownersWords: undefined });
  });
});

describe("the watchdog", () => {
  it("warns after 12 minutes, and halts once after 20", async () => {
    const shell = openShell();
    await hub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" });
    await hub.acquireTurnBatonForCodingAgent({ milestoneTitle: "Discount" });
    // Counts how often the hub tells its subscribers of a change.
    const drawn = vi.fn();
    const end = hub.subscribe(drawn);
    await pass(11.9);
    expect(telemetry().watchdogTier).toBe("ON_TRACK");
    // 11.9 minutes are 714 seconds. Fewer than 30 notices show that the running time isn't stored
    // each second; `elapsedSecondsOf` works it out from the clock on reading.
    expect(drawn.mock.calls.length).toBeLessThan(30);
    expect(elapsedSecondsOf(project().workspaceState, Date.now())).toBe(714);
    // Exactly 12 minutes, or 720 seconds: the limit itself already counts as slow.
    await pass(0.1);
    expect(telemetry()).toMatchObject({ watchdogTier: "SLOW_WARNING", elapsedSeconds: 720 });
    await pass(7.9);
    expect(shell.coderGitRollback).not.toHaveBeenCalled();
    // Runs from 19.9 to 29.9 minutes, so the watchdog has many chances to halt again. The single
    // rollback and the 1200 seconds show that it halts once and stops the clock.
    await pass(10);
    end();
    const reason = 'Milestone "Discount" exceeded 20-minute watchdog limit (1200s).';
    const sentence = " Rolled back working tree to the checkpoint from before the task (before-1).";
    expect(shell.coderGitRollback.mock.calls).toEqual([[{ cwd: "/tea", targetTag: "before-1" }]]);
    // The halt leaves two entries above the hand-off: first the turn is taken back, then the
    // watchdog tells what it did with the files. The undo reference is kept for the owner.
    expect(project()).toMatchObject({
      status: "needs_input", blockerNote: reason + sentence,
      bridgeTranscript: [
        { id: expect.stringMatching(/^br_\d+_wd$/), sender: "WATCHDOG", summary: `🔴 WATCHDOG HALTED: ${reason}${sentence}`, verificationStatus: "rolled_back" },
        { summary: `🔓 Turn Baton Force-Reclaimed to VYRA_DIRECTOR (Watchdog STUCK_HALTED: ${reason})` }, {},
      ],
      workspaceState: { turnBaton: { activeTurnOwner: "VYRA_DIRECTOR", rollbackUndoRef: "undo-1" } },
    });
    expect(telemetry()).toMatchObject({ currentPhase: "halted_stuck", watchdogTier: "STUCK_HALTED", isPaused: true, elapsedSeconds: 1200 });

    // A failed undo must keep its reference, so the next try succeeds. That one uses it up, and
    // the third is refused.
    shell.checkpointRewind.mockResolvedValueOnce({ ok: false, error: "The disk is full." });
    expect(await hub.undoAutopilotRollback(id)).toEqual({ ok: false, error: "The disk is full." });
    expect(await hub.undoAutopilotRollback(id)).toEqual({ ok: true });
    expect(shell.checkpointRewind).toHaveBeenLastCalledWith({ cwd: "/tea", targetTag: "undo-1", isUndo: true });
    expect(await hub.undoAutopilotRollback(id)).toMatchObject({ ok: false });

    // After a halt the same title begins again from zero: 11 minutes are under the warning, where
    // counting on from 20 would halt at once.
    await hub.acquireTurnBatonForCodingAgent({ milestoneTitle: "Discount" });
    await pass(11);
    expect(telemetry()).toMatchObject({ currentPhase: "awaiting_coding_agent", watchdogTier: "ON_TRACK", isPaused: false, attemptCount: 1 });
  });

  it("says why files were not rolled back, and leaves the owner's alone", async () => {
    const shell = openShell();
    await hub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" });
    await hub.acquireTurnBatonForCodingAgent({});
    // The halt goes through although git refuses, and the note gives the reason, so the owner
    // knows that the files are as the agent left them.
    shell.coderGitRollback.mockResolvedValueOnce({ ok: false, error: "A program is still writing to the folder." });
    await pass(21);
    expect(project().blockerNote).toMatch(/ The working tree was not rolled back: A program is still writing to the folder\.$/);

    // Done in the last minute, while git is slow.
    await hub.acquireTurnBatonForCodingAgent({});
    await pass(19.9);
    // The audit takes a minute of fake time, from 19.9 to 20.9, across the limit. The hand-back
    // isn't awaited, since it can end only when time is moved on.
    shell.coderAuditGitDiff.mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, minute)));
    void hub.completeCodingAgentTurnAndReclaimBaton({});
    await pass(0.9);
    // At 20.8 minutes the delivery is still under way, and the watchdog must not halt it.
    expect(telemetry().currentPhase).toBe("awaiting_coding_agent");
    await pass(21);
    expect(project().status).toBe("needs_input");
    // The one call is the refused one from above. The later halt comes after the delivery and
    // rolls nothing back.
    expect(shell.coderGitRollback).toHaveBeenCalledTimes(1);
  });

  // Each row is a gap in which nobody works on the project, put between the same ten minutes
  // before and eleven after.
  it.each<[string, () => Promise<void>]>([
    ["sleep", async () => void vi.setSystemTime(Date.now() + 8 * 60 * minute)],
    ["a closed studio", async () => {
      stop();
      await pass(600);
      // The new hub has to take the project and its time from storage. `stop` is replaced too, so
      // that `afterEach` ends the hub that is running.
      hub = createProjectHub();
      stop = hub.start();
    }],
    ["a pause", async () => {
      await hub.setAutopilotPaused(id, true);
      await pass(600);
      await hub.setAutopilotPaused(id, false);
    }],
    ["work on another project", async () => {
      // The new project becomes the active one, and selecting the first again ends the gap.
      await hub.createNewProject({ name: "Coffee" });
      await pass(600);
      await hub.selectProject(id);
    }],
  ])("doesn't count %s", async (_gap, wait) => {
    await hub.acquireTurnBatonForCodingAgent({});
    await pass(10);
    await wait();
    // Adds up to 11.5 minutes of work, then 13 and 21. Half a minute of the gap counted by mistake
    // would already bring the warning too early.
    await pass(1.5);
    expect(telemetry().watchdogTier).toBe("ON_TRACK");
    await pass(1.5);
    expect(telemetry().watchdogTier).toBe("SLOW_WARNING");
    await pass(8);
    expect(telemetry().watchdogTier).toBe("STUCK_HALTED");
  });

  it("takes back nothing that the owner has done before a program fetched its task", async () => {
    const shell = openShell();
    await hub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" });
    await hub.acquireTurnBatonForCodingAgent({});
    await hub.setTaskWaiting(id, true);
    // An hour in which no program has fetched the task; the owner may change files meanwhile.
    await pass(60);
    shell.checkpointCreate.mockResolvedValueOnce({ ok: true, tag: "before-2", commitShort: "b", currentBranch: "main" });
    // Fetching the task makes a new checkpoint. The halt goes back to "before-2", so what was done
    // during the hour stays.
    await hub.setTaskWaiting(id, false);
    // 19 minutes from the fetch are within the limit, 21 are past it. The waiting hour isn't part
    // of either.
    await pass(19);
    expect(shell.coderGitRollback).not.toHaveBeenCalled();
    await pass(2);
    expect(shell.coderGitRollback.mock.calls).toEqual([[{ cwd: "/tea", targetTag: "before-2" }]]);
  });

  it("doesn't count while what was delivered waits, untested", async () => {
    await hub.acquireTurnBatonForCodingAgent({ milestoneTitle: "Discount" });
    await pass(10);
    await hub.completeCodingAgentTurnAndReclaimBaton({});
    await pass(1);
    // Stops the clock at 10 + 1 minutes, the 660 seconds below, and the hour after it adds
    // nothing.
    await hub.endMilestoneTest(id);
    await pass(60);
    expect(project()).toMatchObject({ status: "in_progress", workspaceState: { telemetry: { elapsedSeconds: 660, currentPhase: "idle" } } });
    await hub.acquireTurnBatonForCodingAgent({ milestoneTitle: "Discount" });
    // The same milestone goes on from 11 minutes, so 1.1 more pass the warning at 12.
    await pass(1.1);
    expect(telemetry().watchdogTier).toBe("SLOW_WARNING");
  });

  it("counts on in a window that the browser wakes once a minute", async () => {
    await hub.acquireTurnBatonForCodingAgent({});
    // In each round the clock jumps 59 seconds without timers and then runs one second with them,
    // 13 minutes in all. Such short gaps must count as work, unlike the eight hours of sleep.
    for (let count = 0; count < 13; count += 1) {
      vi.setSystemTime(Date.now() + minute - 1000);
      await pass(1 / 60);
    }
    expect(telemetry().watchdogTier).toBe("SLOW_WARNING");
  });

  it("halts a milestone whose third attempt was rejected, and forgets the strikes with the next task", async () => {
    await hub.acquireTurnBatonForCodingAgent({ milestoneTitle: "Discount" });
    await hub.completeCodingAgentTurnAndReclaimBaton({});
    // The scope is the project's id with the milestone's title; the strikes must be recorded under
    // it for the watchdog to find them.
    const strike = (runId: string) => recordQaBounceStrike({ scopeKey: `${id}::Discount`, runId, failureSummary: "Broken" });
    // Run "1" counts once however often it is reported, so these are two strikes, and the third
    // attempt is under way.
    for (const runId of ["1", "1", "1", "2"]) strike(runId);
    await pass(1);
    expect(telemetry()).toMatchObject({ attemptCount: 3, watchdogTier: "ON_TRACK" });
    strike("3");
    // The watchdog sees new strikes only as time passes, hence the minute before each check.
    await pass(1);
    expect(project()).toMatchObject({ status: "needs_input", blockerNote: 'Milestone "Discount" reached 3 failed QA strikes.' });
    await hub.acquireTurnBatonForCodingAgent({ milestoneTitle: "Discount" });
    await hub.completeCodingAgentTurnAndReclaimBaton({});
    // The new task under the same title has cleared the three strikes, so this one is the first
    // again.
    expect(strike("4")).toMatchObject({ consecutiveStrikes: 1, escalatedToHuman: false });
    await hub.finishAutopilotMilestone(id);
    // Beyond the limit once more, but a finished milestone has no clock left to halt.
    await pass(30);
    expect(telemetry()).toMatchObject({ currentPhase: "idle", watchdogTier: "IDLE", attemptCount: 1 });
  });
});
