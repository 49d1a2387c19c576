/*
 * Decides from plansState what fills the panel: a failed read, an invitation to begin, or a row of
 * tabs above either the list or one plan. Whether the list is open is known only here, and the
 * children close it through callbacks. Which plan is shown comes from the store, so choosing one
 * in a tab or in the list changes the view without passing through this component.
 */
import { FileWarning, List, ListChecks, Plus } from "lucide-react";
import { useRef, useState } from "react";
import { planKeyText } from "#plans/store/plan-key.ts";
import { loadPlansForCompany, plansState } from "#plans/store/plan-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { beginPlan } from "./new-plan.ts";
import { PlanList } from "./PlanList.tsx";
import { PlanTabs } from "./PlanTabs.tsx";
import { PlanView } from "./PlanView.tsx";

/** The plans of the company on screen: one in full, and the way to the others. */
export function PlansWorkspacePanel() {
  const { plans, areIncomplete, shownPlanId } = useServiceState(plansState);
  const [isListOpen, setIsListOpen] = useState(false);
  const listButton = useRef<HTMLButtonElement>(null);
  const shown = plans.find(({ planId }) => planId === shownPlanId);
  // An incomplete read matters only when there is no plan to show; otherwise the plan goes first.
  // This check comes before the empty state, which would wrongly say that there are no plans.
  if (!shown && areIncomplete) {
    return (
      <EmptyState icon={FileWarning} action={<Button onClick={() => void loadPlansForCompany()}>Try again</Button>}>
        Your plans could not be read.
      </EmptyState>
    );
  }
  if (!shown) {
    return (
      <EmptyState icon={ListChecks} action={<Button onClick={() => beginPlan()}>Write one yourself</Button>}>
        Ask for a plan in the chat, and it stands here.
      </EmptyState>
    );
  }

  // For the list itself, whose focused button disappears with it, so the focus goes back to the
  // button that opened it. The tabs and the plus button stay on the page and need no such return.
  function closeList() {
    setIsListOpen(false);
    listButton.current?.focus();
  }

  // The key gives each plan a PlanView of its own. Without it, refs such as the memory of an open
  // editor would carry over from one plan to the next.
  return (
    <div className="flex h-full min-h-0 flex-col bg-pane">
      <div className="flex shrink-0 items-center gap-1 border-b border-line py-2 pr-1.5 pl-3">
        <PlanTabs plans={plans} shownPlanId={shown.planId} onChoose={() => setIsListOpen(false)} />
        <IconButton ref={listButton} icon={List} label="All plans" isPressed={isListOpen} onClick={() => setIsListOpen(!isListOpen)} />
        <IconButton
          icon={Plus}
          label="New plan"
          onClick={() => {
            // PlanView is not there while the list is open, so the list has to go for the new
            // plan's editor to be seen.
            setIsListOpen(false);
            void beginPlan();
          }}
        />
      </div>
      {isListOpen ? <PlanList onClose={closeList} /> : <PlanView key={planKeyText(shown)} summary={shown} />}
    </div>
  );
}
