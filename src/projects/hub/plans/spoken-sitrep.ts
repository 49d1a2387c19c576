/*
 * Builds one line of speech from a project's record: platform, mode, baton, progress, current task
 * and what waits for the owner. It changes nothing, and the caller supplies the time, so the same
 * record and time give the same words.
 */
import { elapsedSecondsOf } from "../autopilot/milestone-clock.ts";
import type { ProjectRecord } from "../project-records.ts";

/** How the autopilot stands, to be read aloud. */
export function buildSpokenSitrep({ name, checklist, workspaceState, decisionQueue, crossProjectInbox }: ProjectRecord, now: number): string {
  const { codingPlatform, executionMode, turnBaton, telemetry } = workspaceState;
  // In seconds; 125 of them are read as "2 minutes 5 seconds".
  const elapsed = elapsedSecondsOf(workspaceState, now);
  const decisions = decisionQueue.filter(({ status }) => status === "pending").length;
  const unread = crossProjectInbox.filter(({ status }) => status === "unread").length;
  // Sentences that don't apply are empty strings. The filter drops them before joining, so no
  // double spaces arise.
  return [
    '<vyra_speak emotion="serious" mode="tactical_brief">',
    `Tactical sitrep for ${name}.`,
    `Platform is ${codingPlatform} in ${spoken(executionMode)} mode.`,
    `Turn baton is currently held by ${spoken(turnBaton.activeTurnOwner)}.`,
    `Roadmap progress: ${checklist.filter(({ status }) => status === "done").length} of ${checklist.length} milestones complete.`,
    // Of what has passed its test, only the title is left.
    telemetry.activeMilestoneTitle && telemetry.milestoneStartedAt !== null
      ? `Active task is ${telemetry.activeMilestoneTitle}, elapsed time ${Math.floor(elapsed / 60)} minutes ${elapsed % 60} seconds, watchdog status ${spoken(telemetry.watchdogTier)}.`
      : "Autopilot is currently idle.",
    decisions > 0 ? `${decisions} architectural decision is waiting in your non-blocking queue.` : "Zero blocking decisions.",
    unread > 0 ? `You also have ${unread} unread cross-project inbox notes.` : "",
    "</vyra_speak>",
  ].filter(Boolean).join(" ");
}

/**
 * Underscores would be read aloud badly: "in_progress" becomes "in progress".
 */
function spoken(value: string): string {
  return value.replace("_", " ");
}
