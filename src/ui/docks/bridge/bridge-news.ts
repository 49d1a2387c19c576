/*
 * Counts what waits in the project on screen and hasn't been seen, and tells listeners when the
 * project or the seen set changes. Both sides work with the ids from whatWaits: marking adds them
 * to the set, counting leaves out those in it. The set lives in memory, as long as the module
 * does.
 */
import { observable, type Observable } from "#platform/state/observable.ts";
import { projectOnScreen, shownProject } from "#projects/chats/project-on-screen.ts";

const seen = observable<ReadonlySet<string>>(new Set());
let shown = { unreadCount: 0 };

/** What waits for the owner in the tab "Coding", and he hasn't looked at yet. */
export const bridgeNews: Observable<{ unreadCount: number }> = {
  getState() {
    const unreadCount = whatWaits().filter((id) => !seen.getState().has(id)).length;
    // The same object is given back while the count is equal, so a reader that compares by
    // identity sees no change.
    if (unreadCount !== shown.unreadCount) shown = { unreadCount };
    return shown;
  },
  subscribe(listener) {
    const tell = () => listener(bridgeNews.getState());
    const stops = [shownProject.subscribe(tell), seen.subscribe(tell)];
    return () => stops.forEach((stop) => stop());
  },
};

export function markBridgeNewsSeen(): void {
  // Those of other projects stay seen.
  seen.update((known) => new Set([...known, ...whatWaits()]));
}

function whatWaits(): string[] {
  const project = projectOnScreen();
  if (!project) return [];
  const { decisionQueue, crossProjectInbox, workspaceState: { telemetry } } = project;
  // The start time in the id of a halt makes the halt of a later milestone news again, though an
  // earlier one was seen.
  return [
    ...decisionQueue.filter(({ status }) => status === "pending").map(({ id }) => id),
    ...crossProjectInbox.filter(({ status }) => status === "unread").map(({ id }) => id),
    ...(telemetry.currentPhase === "halted_stuck" ? [`halted_${project.id}_${telemetry.milestoneStartedAt}`] : []),
  ];
}
