import type { PlanKey } from "#common/plans/plan-record.ts";
import { approvePlan } from "#turn/execute-approved-plan.ts";
import { showNewestMessage } from "../chat/panel/message-to-show.ts";
import { tellRefusal } from "./tell-refusal.ts";

/** Answers whether the plan is approved. The owner sees the agent begin. */
export async function approveAndWatch(plan: PlanKey): Promise<boolean> {
  const { ok } = await tellRefusal(approvePlan(plan));
  if (ok) showNewestMessage();
  return ok;
}
