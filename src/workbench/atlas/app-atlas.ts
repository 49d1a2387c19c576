import { knownBots } from "#bots/manager/known-bots.ts";
import type { AtlasIndex, AtlasSectionAssignment, MasterPlanFile } from "#common/operations/atlas-operations.ts";
import type { SectionWorktree } from "#common/operations/section-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { whileShown } from "#platform/windows/while-shown.ts";

export interface AppAtlas {
  /** The project's folder, "" for none. */
  cwd: string;
  /** Null until it has been read for the first time. */
  index: AtlasIndex | null;
  assignments: readonly AtlasSectionAssignment[];
  plans: readonly MasterPlanFile[];
  worktrees: readonly SectionWorktree[];
  isLoading: boolean;
  /** Why there is no map. */
  error: string;
}

const none: AppAtlas = { cwd: "", index: null, assignments: [], plans: [], worktrees: [], isLoading: false, error: "" };
const state = observable(none);
const screens = new Set<object>();
let rest: (() => void) | null = null;
/** As the host has told them last. */
let given: readonly AtlasSectionAssignment[] = [];

/** The project that this window shows the map of. */
export const appAtlas: Observable<AppAtlas> = state;

/** Keeps the map of a folder up to date as long as a screen shows it; gives back what ends that. */
export function followAtlas(cwd: string): () => void {
  const screen = {};
  screens.add(screen);
  const isOther = cwd !== state.getState().cwd;
  if (isOther) {
    given = [];
    state.update({ ...none, cwd });
    rest?.();
  }
  if (isOther || !rest) rest = whileShown(follow);
  return () => {
    screens.delete(screen);
    if (screens.size > 0) return;
    rest?.();
    rest = null;
  };
}

/** Asks for everything again. What can't be read stays as it was. */
export async function refreshAtlas({ forceRebuild = false } = {}): Promise<void> {
  const { cwd } = state.getState();
  const bridge = getShellBridge();
  if (!cwd || !bridge?.atlasBuildIndex) return;
  change(cwd, { isLoading: true });
  const failure = { ok: false, error: "The studio's program on this computer doesn't answer." } as const;
  const [built, assigned, plans, worktrees] = await Promise.all([
    bridge.atlasBuildIndex({ cwd, forceRebuild }).catch(() => failure),
    bridge.atlasGetAssignments?.({ cwd }).catch(() => null),
    bridge.atlasReadFourPlans?.({ cwd }).catch(() => null),
    bridge.listSectionWorktrees?.({ cwd }).catch(() => null),
  ]);
  if (assigned && state.getState().cwd === cwd) given = assigned.assignments;
  change(cwd, {
    isLoading: false,
    ...(built.ok ? { index: built.index, error: "" } : { error: built.error }),
    ...(assigned && { assignments: assignmentsOfToday(assigned.assignments) }),
    ...(plans?.ok && { plans: plans.plans }),
    ...(worktrees?.ok && { worktrees: worktrees.worktrees }),
  });
}

function follow(): () => void {
  const bridge = getShellBridge();
  const { cwd } = state.getState();
  const tellHost = (folder: string | null) => void bridge?.atlasFollow?.({ cwd: folder }).catch(() => {});
  const begin = () => {
    tellHost(cwd || null);
    void refreshAtlas();
  };
  const again = (changed: { cwd: string }) => {
    if (changed.cwd === cwd) void refreshAtlas();
  };
  const followBots = () => {
    const assignments = assignmentsOfToday(given);
    if (JSON.stringify(assignments) !== JSON.stringify(state.getState().assignments)) change(cwd, { assignments });
  };
  // A host that has started anew knows of no followers.
  const stops = [bridge?.onAtlasChanged?.(again), bridge?.onAtlasAssignmentUpdated?.(again), bridge?.onWindowUnknown?.(begin), knownBots.subscribe(followBots)];
  begin();
  return () => {
    stops.forEach((stop) => stop?.());
    tellHost(null);
  };
}

/** The owner may have given a bot another name since, or have deleted it: then nobody works there, unless he takes it back. */
export function assignmentsOfToday(assignments: readonly AtlasSectionAssignment[]): AtlasSectionAssignment[] {
  const { deletedBotIds } = knownBots.getState();
  return assignments
    .filter(({ botId }) => !deletedBotIds.includes(botId))
    .map((assignment) => ({ ...assignment, botName: knownBots.find(assignment.botId)?.name ?? assignment.botName }));
}

/** Answers for another project come too late. */
function change(cwd: string, part: Partial<AppAtlas>): void {
  state.update((current) => (current.cwd === cwd ? { ...current, ...part } : current));
}
