/*
 * Gives React views the cards of an app's places, with their counts, the plans and a way to
 * refresh them. Where the shell bridge can build an index, the effect follows the atlas of the
 * project and the cards are derived from its sections; elsewhere they come from mission control's
 * snapshots and are kept in local state. Plans, loading and error are read from the atlas service
 * in both cases.
 */
import { useEffect, useMemo, useState } from "react";
import type { MasterPlanFile } from "#common/operations/atlas-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { appAtlas, followAtlas, refreshAtlas } from "#workbench/atlas/app-atlas.ts";
import { atlasModuleStatus, countModules, type AtlasModuleCard } from "#workbench/atlas/atlas-modules.ts";
import { modulesOfSnapshot } from "#workbench/atlas/modules-of-snapshot.ts";
import { missionControlService } from "#workbench/mission/mission-control-service.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

interface AtlasModules {
  cards: readonly AtlasModuleCard[];
  counts: ReturnType<typeof countModules>;
  fourPlans: readonly MasterPlanFile[];
  loading: boolean;
  /** Why the files could not be read the last time. */
  error: string;
  refresh: () => void;
}

/** The places of the project's app: from its files, or from mission control where those are out of reach. */
export function useAtlasModuleCards(projectPath: string): AtlasModules {
  const { index, assignments, plans, isLoading, error } = useServiceState(appAtlas);
  const [remoteCards, setRemoteCards] = useState<readonly AtlasModuleCard[]>([]);
  const hasFiles = getShellBridge()?.atlasBuildIndex !== undefined;

  useEffect(() => {
    // The returned value becomes the effect's cleanup, which React runs before it follows another
    // project.
    if (hasFiles) return followAtlas(projectPath);
    // The updater form hands over the latest cards; `remoteCards` itself would be stuck at the
    // render in which the effect ran.
    const take = () => setRemoteCards((before) => modulesOfSnapshot(missionControlService.getSnapshot(), before));
    take();
    return missionControlService.subscribe(take);
  }, [hasFiles, projectPath]);

  // Without an index yet, the list is empty rather than undefined, so `countModules` has something
  // to count.
  const cards = useMemo(
    () => (hasFiles ? (index?.sections ?? []).map((section) => atlasModuleStatus(section, assignments)) : remoteCards),
    [hasFiles, index, assignments, remoteCards],
  );
  return { cards, counts: countModules(cards), fourPlans: plans, loading: isLoading, error, refresh: () => void refreshAtlas() };
}
