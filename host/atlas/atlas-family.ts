import type { AtlasOperations } from "#common/operations/atlas-operations.ts";
import type { OperationFamily, PageWindow } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { readPlans, savePlan } from "../projects/four-plans.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import type { AppMaps } from "./app-maps.ts";
import type { Followers } from "./changes/followers.ts";
import { makeThemePlan } from "./theme-plan.ts";

interface AtlasParts {
  maps: AppMaps;
  followers: Followers;
  projects: ProjectRegistry;
  /** Where plans are kept as they were before somebody replaced them. */
  keptPlansFolder: string;
}

type OfferedHere = Omit<AtlasOperations, "atlasGetAssignments" | "atlasDropAssign" | "atlasRemoveAssignment">;

/** The owner's app as a map, and the plans that it is built by. */
export function atlasFamily({ maps, followers, projects, keptPlansFolder }: AtlasParts): OperationFamily {
  const windows = new Set<PageWindow>();
  return (window): OfferedHere => {
    windows.add(window);
    window.onClosed(() => {
      windows.delete(window);
      followers.leave(window);
    });
    return {
      atlasBuildIndex: ({ cwd, forceRebuild }) =>
        outcomeOf(async () => ({ index: (await maps.read(projects.folderWithin(cwd), { isAnew: forceRebuild })).index })),
      async atlasFollow({ cwd }) {
        if (cwd === null) followers.leave(window);
        else followers.follow(window, projects.folderWithin(cwd), cwd);
      },
      async atlasDragStart(section) {
        for (const other of windows) if (other !== window) other.sendEvent("onAtlasDragStart", section);
      },
      atlasReadFourPlans: ({ cwd }) =>
        outcomeOf(async () => {
          const plans = readPlans(projects.folderWithin(cwd));
          return { plans, snapshot: { plans } };
        }),
      atlasSaveMasterPlan: ({ cwd, ...plan }) => outcomeOf(async () => savePlan(projects.folderWithin(cwd), keptPlansFolder, plan)),
      atlasExtractThemePlan: ({ cwd, template, writeToDisk }) =>
        outcomeOf(async () => {
          const folder = projects.folderWithin(cwd);
          const theme = await makeThemePlan(folder, template);
          if (!writeToDisk) return theme;
          const { written } = savePlan(folder, keptPlansFolder, { fileName: "THEME_GUIDE_PLAN.md", content: theme.markdown });
          return { ...theme, markdown: written.content };
        }),
    };
  };
}
