import { useEffect, useState } from "react";
import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { parseBlueprintMarkdown } from "#plans/blueprint/parse-blueprint.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { getPlansWorkspaceSnapshot, plansState } from "#plans/store/plan-store.ts";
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

/** The project's master plan, else the company's plan at work, else one that says how to begin. */
export function useWorkspacePlan(cwd: string, projectName = ""): DockWorkspacePlan {
  const name = projectName || "Live Workspace Atlas";
  const [plan, setPlan] = useState<DockWorkspacePlan>(() => placeholder(name));
  const activePlan = useServiceState(plansState, ({ plans, activePlanId }) => plans.find(({ planId }) => planId === activePlanId) ?? plans[0]);
  useEffect(() => {
    let isCurrent = true;
    void (async () => {
      const found = (await readMasterPlan(cwd, name).catch(() => null)) ?? (await readStoredPlan(name).catch(() => null)) ?? placeholder(name);
      if (isCurrent) setPlan(found);
    })();
    return () => void (isCurrent = false);
  }, [cwd, name, activePlan]);
  return plan;
}

async function readMasterPlan(cwd: string, name: string): Promise<DockWorkspacePlan | null> {
  if (!cwd) return null;
  const answer = await getShellBridge()?.atlasReadFourPlans?.({ cwd });
  const master = answer?.ok ? answer.snapshot.plans.find(({ key }) => key === "master") : undefined;
  if (!master?.exists || !master.content.trim()) return null;
  const { title, checklist } = parseBlueprintMarkdown(master.content);
  // A plan that the studio has begun is headed by its file's name.
  const ownTitle = title.replace(/^MASTER_PLAN\.md\s*(?:—\s*)?/, "");
  return { planId: "MASTER_PLAN", planTitle: ownTitle || name, planMarkdown: master.content, planChecklist: checklist, isWorkspaceStorePlan: false };
}

async function readStoredPlan(name: string): Promise<DockWorkspacePlan | null> {
  const { plans, activePlanId } = getPlansWorkspaceSnapshot();
  const summary = plans.find(({ planId }) => planId === activePlanId) ?? plans[0];
  const plan = summary && (await fetchPlanArtifact(summary.planId, summary.companyEntityId));
  const revision = headOf(plan);
  if (!plan || !revision?.markdown) return null;
  return {
    planId: plan.planId,
    planTitle: plan.title || summary?.title || name,
    planMarkdown: revision.markdown,
    planChecklist: revision.checklist.length > 0 ? revision.checklist : parseBlueprintMarkdown(revision.markdown).checklist,
    isWorkspaceStorePlan: true,
  };
}

function placeholder(name: string): DockWorkspacePlan {
  return {
    planId: "workspace_master_plan",
    planTitle: name,
    planMarkdown: `# ${name}\n\nNo MASTER_PLAN.md found in this workspace yet. Open **4 Master Plans** to initialize it.`,
    planChecklist: [],
    isWorkspaceStorePlan: false,
  };
}
