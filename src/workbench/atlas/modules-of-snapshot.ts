/*
 * Picks one source of cards for a snapshot and never mixes them: its modules, else cards made from
 * the recent diffs, else the cards known before.
 */
import type { MissionSnapshot } from "../mission/mission-snapshot.ts";
import type { AtlasModuleCard } from "./atlas-modules.ts";

interface KnownPlaces extends Pick<MissionSnapshot, "atlasModules"> {
  /**
   * Without `patch`, so that diffs whose text has been dropped can be passed too.
   */
  recentDiffs: readonly Omit<MissionSnapshot["recentDiffs"][number], "patch">[];
}

const mostChanges = 12;

/** The places of the app as mission control knows them, else the files at work; what was known `before` where it tells neither. */
export function modulesOfSnapshot({ atlasModules, recentDiffs }: KnownPlaces, before: readonly AtlasModuleCard[] = []): readonly AtlasModuleCard[] {
  if (atlasModules.length > 0) return atlasModules;
  if (recentDiffs.length === 0) return before;
  // "src/menu/page.tsx" gives the title "page.tsx" and the route "/src". The id is only the
  // position, 0 to 11, so it may mean another file in the next snapshot.
  return recentDiffs.slice(0, mostChanges).map(({ filePath, additions, deletions }, index) => {
    const segments = filePath.split("/").filter(Boolean);
    return {
      id: `remote_diff_${index}`,
      title: segments.at(-1) ?? filePath,
      route: `/${segments[0] ?? "src"}`,
      status: "partially_coded",
      progressPct: 65,
      fileCount: 1,
      subCount: 1,
      domainZone: "workspace",
      hasRuntimeFault: false,
      assignedBotName: "Oriwen",
      files: [filePath],
      planSummary: `+${additions} / -${deletions} synced live from Home PC`,
    };
  });
}
