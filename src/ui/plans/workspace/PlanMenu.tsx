/*
 * Offers copying, completing and deleting in one menu. Completing goes straight through when no
 * step is open, and otherwise by way of a dialog that ends in the same function. The copy takes
 * the revision on screen, which can be an older one, while the other two entries act on the plan
 * itself.
 */
import { Ellipsis } from "lucide-react";
import { useState } from "react";
import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { completePlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useCopyFeedback } from "../../kit/controls/use-copy-feedback.ts";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { deletePlan } from "../delete-plan.ts";
import { tellRefusal } from "../tell-refusal.ts";
import { useShownRevision } from "./screen-state/use-shown-revision.ts";

/** What is rarely done with a plan. */
export function PlanMenu({ plan }: { plan: PlanArtifact }) {
  const { status, totalSteps, completedSteps } = plan;
  // With 5 steps of which 3 are done, 2 are open and the dialog gives that number. With 1 open it
  // has a sentence of its own, and with 0 it is not shown.
  const openSteps = totalSteps - completedSteps;
  // When there is no revision to show, the copied text is empty.
  const shown = useShownRevision(plan);
  const [isAsking, setIsAsking] = useState(false);
  const { copy } = useCopyFeedback();
  const complete = () => void tellRefusal(completePlanArtifact(plan));
  return (
    <>
      <Menu
        align="end"
        trigger={<IconButton icon={Ellipsis} label="More" />}
        entries={[
          { label: "Copy the text", onSelect: () => void copy(shown?.markdown ?? "") },
          { label: "Mark as completed", isDisabled: status === "completed", onSelect: openSteps > 0 ? () => setIsAsking(true) : complete },
          "line",
          { label: "Delete", isDangerous: true, onSelect: () => void deletePlan(plan) },
        ]}
      />
      <ConfirmDialog
        isOpen={isAsking}
        title="Mark this plan as completed?"
        text={openSteps === 1 ? "One step is still open, and is ticked with it." : `${openSteps} steps are still open, and are ticked with it.`}
        confirmLabel="Mark as Completed"
        onConfirm={complete}
        onClose={() => setIsAsking(false)}
      />
    </>
  );
}
