/*
 * Offers the files named in the shown plan that aren't staged yet, with a button to draft each.
 * The outer component picks the plan and checks that it belongs to the open folder; the inner one
 * loads it in full and reads the paths from its text. After a draft, `onStaged` tells the parent.
 */
import { collectBlueprintFileRefs } from "#plans/blueprint/blueprint-blocks.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { plansState } from "#plans/store/plan-store.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { isSameFolder } from "#projects/hub/project-names.ts";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";
import { holdsText } from "#workbench/studio/new-file-text.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { useWholePlan } from "../../plans/workspace/screen-state/use-whole-plan.ts";

/** Files that the plan on screen names, to begin them here. */
export function PlannedFiles({ onStaged }: { onStaged: () => void }) {
  const { plans, shownPlanId } = useServiceState(plansState);
  const { cwd } = useServiceState(codeWorkbench);
  // Undefined when no plan is shown. A plan without a project path of its own counts as belonging
  // to the open folder.
  const shown = plans.find(({ planId }) => planId === shownPlanId);
  // A company's plans may be for several projects.
  return shown && isSameFolder(shown.projectPath || cwd, cwd) ? <FilesOfPlan key={shown.planId} summary={shown} onStaged={onStaged} /> : null;
}

/**
 * A component of its own because `useWholePlan` needs a summary, and a hook can't be called on a
 * condition.
 */
function FilesOfPlan({ summary, onStaged }: { summary: PlanSummary; onStaged: () => void }) {
  const { plan } = useWholePlan(summary);
  const { staged, busyKey } = useServiceState(codeWorkbench);
  // Leaves out paths that can't hold text and those already staged, so an entry disappears once
  // its draft is among the staged files.
  const files = collectBlueprintFileRefs(headOf(plan)?.markdown).filter(({ relPath }) => holdsText(relPath) && !staged.some((entry) => entry.relPath === relPath));
  // With nothing left to begin, the heading goes too.
  if (files.length === 0) return null;
  return (
    <section aria-label={`Files in “${summary.title}”`} className="flex flex-col gap-2">
      <h3 className="font-semibold">Files in “{summary.title}”</h3>
      <ul className="flex flex-col gap-1">
        {files.map((file) => (
          <li key={file.relPath} className="flex items-center gap-2">
            <span className="min-w-0 flex-1 truncate" title={file.sectionHeading}>{file.relPath}</span>
            <Button
              size="small"
              isBusy={busyKey === `stage:${file.relPath}`}
              onClick={() => codeWorkbench.stageSectionDraft(file, summary).then(onStaged)}
            >
              Draft
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}
