/*
 * Reads a project's modules and changed files through the shell and keeps the result of the last
 * folder for a short while, so that a phone asking often doesn't cause a new read each time.
 */
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { assignmentsOfToday } from "#workbench/atlas/app-atlas.ts";
import { atlasModuleStatus } from "#workbench/atlas/atlas-modules.ts";
import type { PhoneMission } from "#workbench/mission/phone/phone-mission.ts";

type ProjectWork = Pick<PhoneMission, "modules" | "changes">;

const freshMs = 8000;
const nothing: ProjectWork = { modules: [], changes: [] };

/**
 * Holds the promise, not the result, so calls that come during a read share it. Another folder
 * replaces it.
 */
let last: { folder: string; readAt: number; work: Promise<ProjectWork> } | null = null;

/** Read from the files themselves: nobody may look at this window, and its own map rests then. */
export function readProjectWork(folder: string): Promise<ProjectWork> {
  if (!folder) return Promise.resolve(nothing);
  // Read at 1000, the work is still reused at 9000 and read anew after that.
  if (last?.folder !== folder || performance.now() - last.readAt > freshMs) last = { folder, readAt: performance.now(), work: read(folder) };
  return last.work;
}

async function read(cwd: string): Promise<ProjectWork> {
  const bridge = getShellBridge();
  // Each call fails by itself: without assignments, the modules are still listed.
  const [built, assigned, facts] = await Promise.all([
    bridge?.atlasBuildIndex?.({ cwd, forceRebuild: false }).catch(() => null),
    bridge?.atlasGetAssignments?.({ cwd }).catch(() => null),
    bridge?.missionGetWorkspaceFacts?.({ cwd }).catch(() => null),
  ]);
  return {
    modules: built?.ok ? built.index.sections.map((section) => atlasModuleStatus(section, assignmentsOfToday(assigned?.assignments ?? []))) : [],
    // The files' contents stay here.
    changes: facts?.ok ? facts.recentDiffs.map(({ filePath, additions, deletions }) => ({ filePath, additions, deletions })) : [],
  };
}
