/*
 * Shows the plans as a row of cards, each with one button to choose it and one to delete it. A
 * choice goes to the store through selectPlan, and the result comes back from the parent as
 * shownPlanId. The data-shown mark on the chosen card is what both the scrolling and the return of
 * the focus search for.
 */
import { Trash2 } from "lucide-react";
import { useEffect, useRef } from "react";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { selectPlan } from "#plans/store/plan-store.ts";
import { classes } from "../../kit/classes.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { deletePlan } from "../delete-plan.ts";
import { PlanDot } from "../PlanStatus.tsx";

interface PlanTabsProps {
  plans: readonly PlanSummary[];
  shownPlanId: string;
  /**
   * Called after each click on a card, even the one already shown, so that the parent can put away
   * whatever covers the plan.
   */
  onChoose: () => void;
}

/** A card for each plan, in a row that slides sideways. */
export function PlanTabs({ plans, shownPlanId, onChoose }: PlanTabsProps) {
  const row = useRef<HTMLUListElement>(null);
  // A plan that is changed moves to the front.
  const shownAt = plans.findIndex(({ planId }) => planId === shownPlanId);
  // Runs on a new position as well as on a new id: if the shown plan moves from place 3 to place
  // 0, its id is the same but the card may be out of sight. With "nearest", a card that is fully
  // in view doesn't move.
  useEffect(() => {
    row.current?.querySelector("[data-shown]")?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [shownPlanId, shownAt]);

  async function remove(plan: PlanSummary) {
    // The focus falls back to the body only when the deleted card has left the page, so the check
    // has to wait for the deletion. If the focus is somewhere else by then, it is left there.
    await deletePlan(plan);
    // The button went with its plan.
    if (document.activeElement === document.body) row.current?.querySelector<HTMLElement>("[data-shown] button")?.focus();
  }

  return (
    <ul ref={row} aria-label="Plans" className="flex min-w-0 flex-1 scrollbar-none gap-1.5 overflow-x-auto">
      {plans.map((plan) => {
        const { planId, title, version, completedSteps, totalSteps } = plan;
        // Below, false is turned into undefined so that the attribute is left out. React would
        // write data-shown="false", and the selector [data-shown] would then match every card.
        const isShown = planId === shownPlanId;
        // False for a plan without steps, and the filter below drops it: "v3 · 2/5 steps" becomes
        // just "v3".
        const steps = totalSteps > 0 && `${completedSteps}/${totalSteps} steps`;
        // The choosing button stretches over the whole card through its ::after, which is placed
        // against the relative list item. The delete button stands beside it, not inside, and
        // needs its z-1 to be reached above that area.
        return (
          <li
            key={planId}
            data-shown={isShown || undefined}
            className={classes(
              "group/tab relative flex w-44 shrink-0 items-center gap-2 rounded-control border py-1 pr-1 pl-2.5 transition-colors",
              isShown ? "border-line-strong bg-hover" : "border-line hover:border-line-strong hover:bg-raised",
            )}
          >
            <PlanDot plan={plan} />
            <button
              type="button"
              aria-current={isShown || undefined}
              title={title}
              onClick={() => {
                selectPlan(planId);
                onChoose();
              }}
              className="min-w-0 flex-1 text-left outline-none after:absolute after:inset-0 after:rounded-control focus-visible:after:outline-2 focus-visible:after:-outline-offset-2 focus-visible:after:outline-accent"
            >
              <span className="block truncate font-medium">{title}</span>
              <span className="block text-label text-soft tabular-nums">{[`v${version}`, steps].filter(Boolean).join(" · ")}</span>
            </button>
            <IconButton
              icon={Trash2}
              label={`Delete "${title}"`}
              size="small"
              className="relative z-1 pointer-fine:not-group-hover/tab:not-group-focus-within/tab:not-group-has-aria-[current]/tab:hidden"
              onClick={() => remove(plan)}
            />
          </li>
        );
      })}
    </ul>
  );
}
