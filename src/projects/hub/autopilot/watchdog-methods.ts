/*
 * Counts the time of the active project's milestone once a second and, when the tier says stuck,
 * halts the project: it marks the record, takes the turn back, rolls the working tree back where
 * that is due and writes a transcript entry. The other methods change the same record when work is
 * finished, tested, rejected, paused or brought back. The state lives in the store; the closure
 * holds just the moment of the last tick. Changes must be in the store before they are saved or
 * uploaded.
 */
import type { Outcome } from "#common/operations/operation-types.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { runInOwnersMainWindow } from "#platform/windows/owners-main-window.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import type { AutopilotTelemetry } from "../autopilot-state.ts";
import type { ProjectWorkspaceState } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";
import type { makeBatonMethods } from "./baton-methods.ts";
import { countOn, haltsAfterSeconds, isAtMilestone, isRunning, passOverGap } from "./milestone-clock.ts";
import { uploadAutopilotStatus } from "./status-upload.ts";
import { withEntry } from "./transcript.ts";

const tickMs = 1000;
/** Each change of the record draws the page anew. */
const savesEveryMs = 30_000;

/** Times the milestone at work, and halts one that gets nowhere. */
export function makeWatchdogMethods(store: ProjectStore, batons: ReturnType<typeof makeBatonMethods>, delivering: ReadonlySet<string>) {
  // Quiet ticks write nothing to the record, so this remembers when the last one counted. It
  // belongs to one project: after a switch, the other project's saved heartbeat decides.
  let lastTick = { projectId: "", at: 0 };

  const changeTelemetry = (projectId: string, change: (workspace: ProjectWorkspaceState) => AutopilotTelemetry) =>
    store.update(projectId, ({ workspaceState }) => ({ workspaceState: { ...workspaceState, telemetry: change(workspaceState) } }));

  // Saves and uploads what the store holds, so change that first. The upload reads the project
  // after the save, and nobody waits for it: a slow gateway doesn't hold up the caller.
  async function saveAndTell(projectId: string): Promise<void> {
    await store.persist(projectId);
    void uploadAutopilotStatus(store.find(projectId));
  }

  function tick(): void {
    const project = store.activeProject();
    if (!project || !isRunning(project.workspaceState) || delivering.has(project.id)) return;
    const { telemetry } = project.workspaceState;
    const now = Date.now();
    // The saved heartbeat can lag by about half a minute. With a heartbeat at 0 s and the last
    // tick at 12 s, a tick at 13 s counts on from 12 s.
    const countedAt = Math.max(telemetry.lastHeartbeatAt, lastTick.projectId === project.id ? lastTick.at : 0);
    lastTick = { projectId: project.id, at: now };
    const counted = countOn(project.workspaceState, now, countedAt);
    const { elapsedSeconds, watchdogTier, milestoneStartedAt, activeMilestoneTitle } = counted;
    if (watchdogTier === "STUCK_HALTED") {
      const title = activeMilestoneTitle ?? "Active Task";
      // Time is asked first, so a milestone that is over the limit and out of attempts as well is
      // reported with its seconds.
      void handleWatchdogStuckDeadlock(project.id, elapsedSeconds >= haltsAfterSeconds
        ? `Milestone "${title}" exceeded 20-minute watchdog limit (${elapsedSeconds}s).`
        : `Milestone "${title}" reached 3 failed QA strikes.`);
      return;
    }
    const isNews = watchdogTier !== telemetry.watchdogTier || milestoneStartedAt !== telemetry.milestoneStartedAt;
    if (isNews || now - telemetry.lastHeartbeatAt >= savesEveryMs) {
      changeTelemetry(project.id, (workspace) => countOn(workspace, now, countedAt));
    }
  }

  // Works in two writes: the halt itself before the first await, and the outcome of the rollback
  // once that is known. A rollback that fails becomes a sentence in the note and doesn't stop the
  // second write.
  async function handleWatchdogStuckDeadlock(projectId: string, reason: string): Promise<void> {
    const project = store.find(projectId);
    if (!project) return;
    // Read before the turn is taken back, because the rollback depends on who had it when the halt
    // came.
    const { activeTurnOwner, checkpointTag } = project.workspaceState.turnBaton;
    // First, so that it happens once, and that the owner reads of it even if the studio closes now.
    store.update(projectId, ({ workspaceState }) => ({
      status: "needs_input",
      blockerNote: reason,
      workspaceState: { ...workspaceState, telemetry: {
        ...countOn(workspaceState, Date.now()), currentPhase: "halted_stuck", watchdogTier: "STUCK_HALTED", isPaused: true,
      } },
    }));
    await batons.forceReclaimTurnBaton(projectId, `Watchdog STUCK_HALTED: ${reason}`);
    // While the turn was being taken back, the project may have left the halt or a delivery may
    // have begun. Then the working tree is left alone.
    const isStillHalted = store.find(projectId)?.workspaceState.telemetry.currentPhase === "halted_stuck" && !delivering.has(projectId);
    // What has changed since the agent gave its turn back is the owner's work.
    const rolledBack = activeTurnOwner === "CODING_AGENT" && isStillHalted ? await rollBack(project.path, checkpointTag) : { sentence: "" };

    const now = Date.now();
    // Built on the record as it is now, not on the one from before the awaits. Without a rollback,
    // undoRef is undefined, which also drops a reference left by an earlier halt.
    store.update(projectId, (current) => ({
      blockerNote: `${reason}${rolledBack.sentence}`,
      workspaceState: {
        ...current.workspaceState, turnBaton: { ...current.workspaceState.turnBaton, rollbackUndoRef: rolledBack.undoRef },
      },
      ...withEntry(current, {
        id: `br_${now}_wd`,
        sender: "WATCHDOG",
        summary: `🔴 WATCHDOG HALTED: ${reason}${rolledBack.sentence}`,
        fullPayload: `${reason}\n${rolledBack.sentence}`,
        verificationStatus: "rolled_back",
      }, now),
    }));
    await saveAndTell(projectId);
  }

  return {
    handleWatchdogStuckDeadlock,

    /** Gives back what ends it. */
    startAutopilotStopwatchTicker: (): (() => void) => runInOwnersMainWindow(() => {
      const timer = setInterval(tick, tickMs);
      return () => clearInterval(timer);
    }),

    /** Each rejection of a milestone's work is an attempt. Gives back what ends the counting. */
    countRejections: (): (() => void) => onWindowEvent("supervisor:qa-bounce-strike", ({ scopeKey, consecutiveStrikes }) => {
      // The separator is part of the comparison, so project "P1" is found by "p1::" but not by
      // "p10::".
      const project = store.getState().projects.find(({ id }) => scopeKey.startsWith(`${id.toLowerCase()}::`));
      if (project) changeTelemetry(project.id, ({ telemetry }) => ({ ...telemetry, attemptCount: 1 + consecutiveStrikes }));
    }),

    /** Brings back what the watchdog took away: the turn's `rollbackUndoRef` says whether there is anything. */
    async undoAutopilotRollback(projectId: string): Promise<Outcome<object>> {
      const project = store.find(projectId);
      const targetTag = project?.workspaceState.turnBaton.rollbackUndoRef;
      const rewind = getShellBridge()?.checkpointRewind;
      if (!project || !targetTag || !rewind) return { ok: false, error: "There is nothing to bring back." };
      const undone = await rewind({ cwd: project.path, targetTag, isUndo: true });
      // A failed rewind keeps rollbackUndoRef, so bringing back can be tried again. After a good
      // one it is cleared, as there is nothing left to bring back.
      if (!undone.ok) return undone;
      store.update(projectId, ({ workspaceState }) => ({
        workspaceState: { ...workspaceState, turnBaton: { ...workspaceState.turnBaton, rollbackUndoRef: undefined } },
      }));
      await store.persist(projectId);
      return { ok: true };
    },

    /** The work was checked and is good: until the next task, nobody is timed. */
    async finishAutopilotMilestone(projectId = store.activeProject()?.id ?? ""): Promise<void> {
      const { path: cwd = "", workspaceState } = store.find(projectId) ?? {};
      // Nobody has tested what a program is writing just now.
      const isAtRest = workspaceState?.turnBaton.activeTurnOwner !== "CODING_AGENT";
      if (cwd && isAtRest) await getShellBridge()?.coderSmartGitSync?.({ cwd, tagGreenCheckpoint: true, message: "" }).catch(() => {});
      // Asked inside the change, as the turn may have gone on to the next task during the sync,
      // and that milestone's clock must not be reset.
      changeTelemetry(projectId, ({ telemetry, turnBaton }) => (isAtMilestone(turnBaton) ? telemetry : {
        ...telemetry, currentPhase: "idle", milestoneStartedAt: null, watchdogTier: "IDLE", attemptCount: 1,
      }));
      await saveAndTell(projectId);
    },

    /** Its test is over, and hasn't passed: before the next hand-over, nobody is at the milestone. */
    async endMilestoneTest(projectId: string): Promise<void> {
      // With maxAttempts at 3, attempt 3 still turns idle, whereas 4, after three rejections,
      // stays as it is. An unknown project has no phase and ends here too.
      const { currentPhase, attemptCount = 0, maxAttempts = 0 } = store.find(projectId)?.workspaceState.telemetry ?? {};
      // After the last attempt, the watchdog tells the owner.
      if (currentPhase !== "running_playwright_qa" || attemptCount > maxAttempts) return;
      changeTelemetry(projectId, (workspace) => ({ ...countOn(workspace, Date.now()), currentPhase: "idle" }));
      await saveAndTell(projectId);
    },

    async setAutopilotPaused(projectId: string, paused: boolean): Promise<void> {
      const now = Date.now();
      changeTelemetry(projectId, (workspace) => {
        if (paused) return { ...countOn(workspace, now), isPaused: true };
        const { currentPhase, watchdogTier } = workspace.telemetry;
        return {
          ...passOverGap(workspace.telemetry, now, undefined, workspace.telemetry.isPaused),
          isPaused: false,
          currentPhase: currentPhase === "idle" ? "running_build_and_tests" : currentPhase,
          watchdogTier: watchdogTier === "IDLE" ? "ON_TRACK" : watchdogTier,
        };
      });
      await saveAndTell(projectId);
    },
  };
}

/** The sentence for the owner, and what takes it back. */
async function rollBack(cwd: string, targetTag: string | undefined): Promise<{ sentence: string; undoRef?: string }> {
  const roll = getShellBridge()?.coderGitRollback;
  if (!cwd || !roll) return { sentence: "" };
  if (!targetTag) return { sentence: " The working tree stays as it is: there is no checkpoint from before the task." };
  // A rejected call takes the same form as a refusal, so the halt that waits for this can still
  // write its note and its transcript entry.
  const done = await roll({ cwd, targetTag }).catch((error: unknown) => ({ ok: false as const, error: reasonOf(error) }));
  return done.ok
    ? { sentence: ` Rolled back working tree to the checkpoint from before the task (${done.targetRef || done.headHash}).`, undoRef: done.undoRef }
    : { sentence: ` The working tree was not rolled back: ${done.error}` };
}
