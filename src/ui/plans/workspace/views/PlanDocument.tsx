import { useMemo, useState } from "react";
import type { PlanArtifact, PlanRevision } from "#common/plans/plan-record.ts";
import { buildBlueprintLanes, filterBlueprintToLane } from "#plans/blueprint/blueprint-views.ts";
import { togglePlanStep } from "#plans/store/changes/owners-changes.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { tellRefusal } from "../../tell-refusal.ts";
import { PlanText } from "../../text/PlanText.tsx";
import { withoutTitle } from "../../text/without-title.ts";
import { usePlanScreen, wholePlan } from "../screen-state/plan-screen.ts";
import { PlanFileDialog } from "./PlanFileDialog.tsx";

/** The plan to read, or the part of it that is about one place of the app. Steps of the newest version can be ticked. */
export function PlanDocument({ plan, revision }: { plan: PlanArtifact; revision: PlanRevision }) {
  const { planId, companyEntityId, title } = plan;
  const { markdown, checklist } = revision;
  const part = usePlanScreen(plan, "part") ?? wholePlan;
  const [openedFile, setOpenedFile] = useState<string | null>(null);
  const shown = useMemo(
    () => {
      // A newer version may lack the part that he has chosen, and then offers no way back from it.
      const isThere = part !== wholePlan && buildBlueprintLanes(markdown).some(({ key }) => key === part);
      return isThere ? filterBlueprintToLane(markdown, checklist, part) : { markdown, checklist };
    },
    [markdown, checklist, part],
  );
  const projectPath = plan.projectPath ?? projectOnScreen()?.path;

  async function toggleStep(position: number) {
    const stepId = shown.checklist[position]?.id;
    if (stepId) await tellRefusal(togglePlanStep({ planId, companyEntityId, stepId }));
  }

  return (
    <>
      <div className="pt-2">
        <PlanText
          markdown={withoutTitle(shown.markdown, title)}
          onToggleStep={revision === headOf(plan) ? toggleStep : undefined}
          onOpenFile={projectPath ? setOpenedFile : undefined}
        />
      </div>
      {projectPath && <PlanFileDialog projectPath={projectPath} path={openedFile} onClose={() => setOpenedFile(null)} />}
    </>
  );
}
