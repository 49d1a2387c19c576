/*
 * Puts a plan's question, first bullets and answers on a card, and leaves the whole text to
 * PlanAtHome. A yes goes through decideOnPlan, which tells the computer and reports the outcome. A
 * no goes to decline in homeMission, whose state also tells whether the plan is being rewritten.
 */
import { useState } from "react";
import { counted } from "#common/text/counted.ts";
import { decline, homeMission, isBeingChanged, planIdOf } from "#workbench/mission/phone/home-mission.ts";
import type { PhonePlan } from "#workbench/mission/phone/phone-mission.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Card } from "../kit/layout/Card.tsx";
import { showToast } from "../kit/overlays/show-toast.ts";
import { decideOnPlan } from "./decide-on-plan.ts";
import { PlanAtHome } from "./PlanAtHome.tsx";

/** A plan of the computer's, on which nothing is done before the owner has said yes. */
export function WaitingPlanCard({ plan, isPutOff }: { plan: PhonePlan; isPutOff: boolean }) {
  const [isRead, setIsRead] = useState(false);
  const { title, bullets, totalSteps, reply } = plan;
  // Read through the store hook, so the card follows along when a change begins or ends while it
  // is on show.
  const isChanging = useServiceState(homeMission, (home) => isBeingChanged(home, plan));

  function refuse() {
    // This uses the same planIdOf key as the buttons' answers, so both mean the same plan.
    decline(planIdOf(plan));
    showToast("Nothing of it is done. You find it at the end of the map, beneath “Put off”.");
  }

  // While the next version is being written, the yes is disabled, so that he doesn't approve a
  // text about to be replaced; the no stays usable. A plan already put off shows just the yes. Of
  // six bullets, the card lists four.
  return (
    <>
      <Card
        tone="waiting"
        lead="May your computer carry out this plan?"
        title={title}
        onOpen={() => setIsRead(true)}
        buttons={
          <>
            {!isPutOff && <Button answers={planIdOf(plan)} onClick={refuse} className="min-w-20 flex-1">No</Button>}
            <Button kind="primary" disabled={isChanging} answers={planIdOf(plan)} onClick={() => decideOnPlan(plan)} className="min-w-20 flex-1">Yes, begin</Button>
          </>
        }
      >
        <ul className="list-disc pl-4">{bullets.slice(0, 4).map((bullet, index) => <li key={index} className="wrap-anywhere">{bullet}</li>)}</ul>
        {isChanging && <p className="mt-1 text-strong">Your computer writes the next version…</p>}
        {reply && <p className="mt-1 line-clamp-4 wrap-anywhere text-strong">{`To your wish: ${reply}`}</p>}
        <p className="mt-1 text-accent">{totalSteps > 0 ? `Read all of it (${counted(totalSteps, "step")})` : "Read all of it"}</p>
      </Card>
      <PlanAtHome plan={plan} doesWait isOpen={isRead} onClose={() => setIsRead(false)} />
    </>
  );
}
