import { useDeferredValue, useMemo, useState } from "react";
import type { PlanArtifact, PlanRevision } from "#common/plans/plan-record.ts";
import { buildBlueprintLanes, filterBlueprintToLane, routeDisplayLabel, type BlueprintLane } from "#plans/blueprint/blueprint-views.ts";
import { togglePlanStep } from "#plans/store/owners-changes.ts";
import { projectOnScreen } from "#turn/sessions/project-on-screen.ts";
import { Select } from "../../../kit/fields/Select.tsx";
import { PlanText } from "../../text/PlanText.tsx";
import { tell } from "../tell.ts";
import { PlanFileDialog } from "./PlanFileDialog.tsx";

const wholePlan = "all";

/** The plan to read, or the part of it that is about one place of the app. Steps of the newest version can be ticked. */
export function PlanDocument({ plan, revision }: { plan: PlanArtifact; revision: PlanRevision }) {
  const { planId, companyEntityId, title } = plan;
  const { markdown, checklist } = revision;
  const [chosenLane, setChosenLane] = useState(wholePlan);
  const [openedFile, setOpenedFile] = useState<string | null>(null);
  // A step that was ticked must not wait for them.
  const settled = useDeferredValue(markdown);
  const lanes = useMemo(() => buildBlueprintLanes(settled), [settled]);
  const lane = lanes.some(({ key }) => key === chosenLane) ? chosenLane : wholePlan;
  const shown = useMemo(
    () => (lane === wholePlan ? { markdown, checklist } : filterBlueprintToLane(markdown, checklist, lane)),
    [markdown, checklist, lane],
  );
  const projectPath = plan.projectPath ?? projectOnScreen()?.path;

  async function toggleStep(position: number) {
    const stepId = shown.checklist[position]?.id;
    if (stepId) await tell(togglePlanStep({ planId, companyEntityId, stepId }));
  }

  return (
    <>
      {lanes.length > 1 && (
        <div className="flex shrink-0">
          <Select
            label="Part of the plan"
            options={[{ value: wholePlan, label: "The whole plan" }, ...lanes.map(laneOption)]}
            value={lane}
            onChange={setChosenLane}
          />
        </div>
      )}
      <div className="pt-2">
        <PlanText
          markdown={withoutTitle(shown.markdown, title)}
          onToggleStep={revision === plan.revisions.at(-1) ? toggleStep : undefined}
          onOpenFile={projectPath ? setOpenedFile : undefined}
        />
      </div>
      {projectPath && <PlanFileDialog projectPath={projectPath} path={openedFile} onClose={() => setOpenedFile(null)} />}
    </>
  );
}

function laneOption({ key, label, kind, stepCount, fileCount, hasHumanLock }: BlueprintLane) {
  const facts = [countOf(stepCount, "step"), countOf(fileCount, "file"), hasHumanLock && "needs your approval"];
  return { value: key, label: (kind === "route" && routeDisplayLabel(label)) || label, hint: facts.filter(Boolean).join(" · ") };
}

function countOf(count: number, word: string): string {
  return count === 0 ? "" : `${count} ${word}${count === 1 ? "" : "s"}`;
}

/** It stands above the plan already. */
function withoutTitle(markdown: string, title: string): string {
  const [, first, rest = ""] = /^\s*# +([^\n]*?)\s*(?:\n([^]*))?$/.exec(markdown) ?? [];
  return first === title ? rest : markdown;
}
