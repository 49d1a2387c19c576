import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { ProjectAssetOperations } from "#common/operations/project-asset-operations.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import type { DataFolder } from "../data/data-folder.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { readProjectFile } from "../projects/project-files.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { PlanStore } from "./plan-store.ts";

const longestExcerpt = 24_000;

/** How a project's plans stand, for the model that works by them. */
export function planStateFamily({ path, database }: Pick<DataFolder, "path" | "database">): () => Pick<ProjectAssetOperations, "projectReadFreshPlanState"> {
  const registry = new ProjectRegistry(database, path);
  const plans = new PlanStore(database);

  return () => ({
    projectReadFreshPlanState: ({ projectPath, masterPlanFile = "" }) => outcomeOf(async () => {
      const folder = registry.folderOf(projectPath);
      // A coding program may have named it.
      const file = masterPlanFile.endsWith(".md") ? masterPlanFile : "MASTER_PLAN.md";
      const masterPlan = { masterPlanFile: file, masterPlanExcerpt: hideSecrets(file, readProjectFile(folder, file) ?? "").slice(0, longestExcerpt) };
      const plan = plans.findOpen(folder);
      if (!plan) return masterPlan;
      const { planId, title, status, version } = plan;
      return {
        ...masterPlan,
        activePlanId: planId,
        activePlanSubtreeExcerpt: scrubSensitiveText(hideSecrets("plan.md", plans.textOf(plan, version))).scrubbedText.slice(0, longestExcerpt),
        canonicalPlanMirrorPath: `.daravor/plans/${planId}.md`,
        activeWorkspacePlan: { title, status },
      };
    }),
  });
}
