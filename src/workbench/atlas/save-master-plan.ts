import type { AtlasOperations } from "#common/operations/atlas-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";

type Save = AtlasOperations["atlasSaveMasterPlan"];

/** Saves one of a project's four plans, on disk and in the project's record. Null where there is no host to do it. */
export async function saveMasterPlan(plan: Parameters<Save>[0]): Promise<Awaited<ReturnType<Save>> | null> {
  const saved = (await getShellBridge()?.atlasSaveMasterPlan?.(plan).catch(asFailure)) ?? null;
  const project = projectHub.getState().projects.find(({ path }) => path === plan.cwd);
  if (!saved?.ok || !project) return saved;
  const { fileName, content } = saved.written;
  // The owner may have ticked a step, or taken one out.
  if (fileName === "MASTER_PLAN.md") await projectHub.followMasterPlan(project.id);
  await projectHub.noteSavedPlan(project.id, fileName, content);
  return saved;
}
