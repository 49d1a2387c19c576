import { useEffect, useMemo, useState } from "react";
import type { PlanChecklistItem, PlanSummary } from "#common/plans/plan-record.ts";
import { withWholeBoxes } from "#plans/blueprint/normalize-plan-markdown.ts";
import { parseBlueprintMarkdown } from "#plans/blueprint/parse-blueprint.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { planOfFolder } from "#plans/store/plan-of-folder.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { plansState } from "#plans/store/plan-store.ts";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** The plan that the panels of the workbench speak of. */
export interface DockWorkspacePlan {
  /** "MASTER_PLAN" for the one in the project's folder. */
  planId: string;
  planTitle: string;
  planMarkdown: string;
  planChecklist: readonly PlanChecklistItem[];
  /** One of the studio's own plans. */
  isWorkspaceStorePlan: boolean;
}

const placeholderId = "workspace_master_plan";

/** The project's master plan, else its plan at work, else one that says how to begin. For a folder that `followAtlas` follows. */
export function useWorkspacePlan(cwd: string, projectName = ""): DockWorkspacePlan {
  const name = projectName || "Live Workspace Atlas";
  const masterPlan = useMasterPlan(cwd, name);
  const [storedPlan, setStoredPlan] = useState<DockWorkspacePlan | null>(null);
  const summary = useServiceState(plansState, (state) => planOfFolder(state, cwd));
  useEffect(() => {
    let isCurrent = true;
    void readStoredPlan(summary, name).catch(() => null).then((plan) => isCurrent && setStoredPlan(plan));
    return () => void (isCurrent = false);
  }, [name, summary]);
  const firstWords = useMemo(() => placeholder(name), [name]);
  return masterPlan ?? storedPlan ?? firstWords;
}

/** The one in the project's folder as it stands there now; null for none. `name` stands in for a missing title. */
export function useMasterPlan(cwd: string, name: string): DockWorkspacePlan | null {
  const written = useServiceState(appAtlas, (atlas) => (atlas.cwd === cwd && atlas.plans.find(({ key }) => key === "master")?.content) || "");
  return useMemo(() => {
    if (!written.trim()) return null;
    // The owner has his own ways to write a list.
    const planMarkdown = withWholeBoxes(written);
    const { title, checklist } = parseBlueprintMarkdown(planMarkdown);
    // A plan that the studio has begun is headed by its file's name.
    const ownTitle = title.replace(/^MASTER_PLAN\.md\s*(?:—\s*)?/, "");
    return { planId: "MASTER_PLAN", planTitle: ownTitle || name, planMarkdown, planChecklist: checklist, isWorkspaceStorePlan: false };
  }, [written, name]);
}

/** What the plan says, "" while there is none: how to begin is nothing to be kept or checked. */
export function writtenText({ planId, planMarkdown }: DockWorkspacePlan): string {
  return planId === placeholderId ? "" : planMarkdown;
}

async function readStoredPlan(summary: PlanSummary | undefined, name: string): Promise<DockWorkspacePlan | null> {
  const plan = summary && (await fetchPlanArtifact(summary.planId, summary.companyEntityId));
  const revision = headOf(plan);
  if (!plan || !revision?.markdown) return null;
  return {
    planId: plan.planId,
    planTitle: plan.title || name,
    planMarkdown: revision.markdown,
    planChecklist: revision.checklist.length > 0 ? revision.checklist : parseBlueprintMarkdown(revision.markdown).checklist,
    isWorkspaceStorePlan: true,
  };
}

function placeholder(name: string): DockWorkspacePlan {
  return {
    planId: placeholderId,
    planTitle: name,
    planMarkdown: `# ${name}\n\nNo MASTER_PLAN.md found in this workspace yet. Open **4 Master Plans** to initialize it.`,
    planChecklist: [],
    isWorkspaceStorePlan: false,
  };
}
