import type { AtlasOperations } from "#common/operations/atlas-operations.ts";
import type { OperationFamily, PageWindow } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import type { AppMaps } from "./app-maps.ts";
import { readPlans, savePlan } from "../projects/four-plans.ts";

interface AtlasParts {
  maps: AppMaps;
  projects: ProjectRegistry;
  /** Where plans are kept as they were before somebody replaced them. */
  keptPlansFolder: string;
}

type OfferedHere = Pick<AtlasOperations, "atlasBuildIndex" | "atlasDragStart" | "atlasReadFourPlans" | "atlasSaveMasterPlan">;

/** The owner's app as a map, and the plans that it is built by. */
export function atlasFamily({ maps, projects, keptPlansFolder }: AtlasParts): OperationFamily {
  const windows = new Set<PageWindow>();
  return (window): OfferedHere => {
    windows.add(window);
    window.onClosed(() => windows.delete(window));
    return {
      atlasBuildIndex: ({ cwd, forceRebuild }) =>
        outcomeOf(async () => ({ index: (await maps.read(projects.folderWithin(cwd), { isAnew: forceRebuild })).index })),
      async atlasDragStart(section) {
        for (const other of windows) if (other !== window) other.sendEvent("onAtlasDragStart", section);
      },
      atlasReadFourPlans: ({ cwd }) =>
        outcomeOf(async () => {
          const plans = readPlans(projects.folderWithin(cwd));
          return { plans, snapshot: { plans } };
        }),
      atlasSaveMasterPlan: ({ cwd, ...plan }) => outcomeOf(async () => savePlan(projects.folderWithin(cwd), keptPlansFolder, plan)),
    };
  };
}
