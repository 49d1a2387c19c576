/*
 * Loads the whole plan behind a summary and shows one of four things: a failure with a retry,
 * nothing while there is no plan yet, the editor while there is a draft, or the pages with their
 * actions. Both the draft and the view asked for from elsewhere live in outside stores, so other
 * code can open the editor here. The hooks stand before the first early return, as React needs
 * them in the same order on each render.
 */
import { FileWarning, Pencil, Redo2, Undo2 } from "lucide-react";
import { useEffect, useRef } from "react";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { redoPlanRevision, undoPlanRevision } from "#plans/store/changes/plan-history.ts";
import { headOf } from "#plans/store/plan-revision.ts";
import { plansState, takePlanView } from "#plans/store/plan-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Panel } from "../../kit/layout/Panel.tsx";
import { PlanStatusLine } from "../PlanStatus.tsx";
import { tellRefusal } from "../tell-refusal.ts";
import { PlanActions } from "./PlanActions.tsx";
import { PlanEditor } from "./PlanEditor.tsx";
import { PlanMenu } from "./PlanMenu.tsx";
import { changePlanScreen, openEditor, usePlanScreen } from "./screen-state/plan-screen.ts";
import { useShownRevision } from "./screen-state/use-shown-revision.ts";
import { useWholePlan } from "./screen-state/use-whole-plan.ts";
import { PlanPages } from "./views/PlanPages.tsx";

/** One plan: to read, to change, and to have carried out. */
export function PlanView({ summary }: { summary: PlanSummary }) {
  const { planId, title, canUndo, canRedo } = summary;
  const { plan, hasFailed, fetchAgain } = useWholePlan(summary);
  const edited = usePlanScreen(summary, "edited");
  // The store holds one wish at a time, with the id of its plan. A wish for another plan counts as
  // none here.
  const wanted = useServiceState(plansState, ({ wantedView }) => (wantedView?.planId === planId ? wantedView.view : null));
  const head = headOf(plan);
  // Editing is offered only while the newest revision is on screen; with an older one the Edit
  // button is off.
  const isNewest = useShownRevision(plan) === head;
  const editButton = useRef<HTMLButtonElement>(null);
  // Remembers whether the last run saw a draft. It starts as false, so a plan that is merely
  // opened doesn't draw the focus to its Edit button.
  const wasEdited = useRef(false);
  useEffect(() => {
    // The Edit button is gone while the editor is open. The effect runs after the button is back
    // on the page, so the ref is set again and keyboard users go on from where they began.
    if (wasEdited.current && !edited) editButton.current?.focus({ focusVisible: false });
    wasEdited.current = edited !== undefined;
  }, [edited]);

  useEffect(() => {
    // A wish may come before the plan is loaded. It then stays in the store, and the effect runs
    // again once plan is there.
    if (!wanted || !plan) return;
    if (wanted === "editor") openEditor(plan);
    else changePlanScreen(plan, { page: "changes" });
    // Comes after the wish is carried out. As long as wanted stays set, each new plan object would
    // run this effect again and reopen the view.
    takePlanView();
  }, [wanted, plan]);

  if (hasFailed) {
    return (
      <EmptyState icon={FileWarning} action={<Button onClick={fetchAgain}>Try again</Button>}>
        This plan could not be read.
      </EmptyState>
    );
  }
  // Stands after the check for failure, since a failed read may leave no plan either and would
  // otherwise show as an empty space.
  if (!plan || !head) return null;
  if (edited) return <PlanEditor plan={plan} edited={edited} />;

  return (
    <>
      <div className="min-h-0 flex-1">
        <Panel
          title={title}
          actions={
            <>
              <IconButton icon={Undo2} label="Undo the last version" disabled={!canUndo} onClick={() => tellRefusal(undoPlanRevision(summary))} />
              <IconButton icon={Redo2} label="Redo it" disabled={!canRedo} onClick={() => tellRefusal(redoPlanRevision(summary))} />
              <IconButton ref={editButton} icon={Pencil} label="Edit" disabled={!isNewest} onClick={() => openEditor(plan)} />
              <PlanMenu plan={plan} />
            </>
          }
          status={<PlanStatusLine plan={summary} />}
        >
          <PlanPages plan={plan} />
        </Panel>
      </div>
      <PlanActions plan={plan} />
    </>
  );
}
