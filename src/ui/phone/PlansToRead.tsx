/*
 * Lists plans as buttons inside a fold, with a PlanAtHome mounted beside each. A tap stores that
 * plan's id, and the reader whose id matches opens.
 */
import { FileText } from "lucide-react";
import { Fragment, useState } from "react";
import { planIdOf } from "#workbench/mission/phone/home-mission.ts";
import type { PhonePlan } from "#workbench/mission/phone/phone-mission.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Fold } from "../kit/layout/Fold.tsx";
import { PlanAtHome } from "./PlanAtHome.tsx";

/** The plans that need no yes, such as one that the owner has just had written down. */
export function PlansToRead({ plans }: { plans: readonly PhonePlan[] }) {
  // One id for the whole list, not a flag for each plan, so opening a second plan closes the
  // first.
  const [readId, setReadId] = useState("");
  // This return has to stay below the hook, as React needs the same hooks on each render.
  if (plans.length === 0) return null;
  return (
    <Fold label={`Plans (${plans.length})`}>
      {plans.map((plan) => (
        <Fragment key={planIdOf(plan)}>
          <Button icon={FileText} className="justify-start!" onClick={() => setReadId(planIdOf(plan))}><span className="truncate">{plan.title}</span></Button>
          <PlanAtHome plan={plan} isOpen={planIdOf(plan) === readId} onClose={() => setReadId("")} />
        </Fragment>
      ))}
    </Fold>
  );
}
