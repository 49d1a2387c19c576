/*
 * Shows a reply's plan summary as a card that can be tapped, and prefers what homeMission now
 * holds for the same plan. The record chosen feeds both the card and PlanAtHome, so the two agree,
 * and a local flag opens and closes the latter.
 */
import { useState } from "react";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { counted } from "#common/text/counted.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Card } from "../kit/layout/Card.tsx";
import { PlanAtHome } from "./PlanAtHome.tsx";

/** On the phone: a plan that its computer has written for him. A tap opens it. */
export function PlanOfReply({ plan }: { plan: PlanSummary }) {
  const [isRead, setIsRead] = useState(false);
  const { planId, companyEntityId, version, title, topBullets: bullets, totalSteps } = plan;
  // The version is left out of the match, so a plan that has gone from version 1 to 2 is still
  // found and shown in its newer form.
  const isIt = (other: { planId: string; companyEntityId: string }) => other.planId === planId && other.companyEntityId === companyEntityId;
  const { plans = [], otherPlans = [] } = useServiceState(homeMission, ({ mission }) => mission) ?? {};
  // It may have been changed since.
  const waiting = plans.find(isIt);
  // The waiting list goes first, then the others. Failing both, the summary itself is reshaped to
  // fit.
  const current = waiting ?? otherPlans.find(isIt) ?? { planId, companyEntityId, version, title, bullets, totalSteps, reply: "" };
  return (
    <>
      <Card title={current.title} onOpen={() => setIsRead(true)}>
        <p className="text-accent">{current.totalSteps > 0 ? `Read the plan (${counted(current.totalSteps, "step")})` : "Read the plan"}</p>
      </Card>
      <PlanAtHome plan={current} doesWait={waiting !== undefined} isOpen={isRead} onClose={() => setIsRead(false)} />
    </>
  );
}
