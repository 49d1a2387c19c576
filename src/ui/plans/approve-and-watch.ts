import { reasonOf } from "#common/text/reason-of.ts";
import { approvePlan, letProgramBuildPlan, type ReadPlan } from "#turn/answers/execute-approved-plan.ts";
import { showNewestMessage } from "../chat/panel/message-to-show.ts";
import { showToast } from "../kit/overlays/show-toast.ts";
import { tellRefusal } from "./tell-refusal.ts";

/** Answers whether the plan is approved. The owner sees the agent begin. */
export async function approveAndWatch(plan: ReadPlan): Promise<boolean> {
  const { ok } = await tellRefusal(approvePlan(plan));
  if (ok) showNewestMessage();
  return ok;
}

/** Answers whether his coding program has the plan. */
export async function letBuildAndWatch(plan: ReadPlan): Promise<boolean> {
  try {
    const { ok } = await tellRefusal(letProgramBuildPlan(plan));
    if (ok) showNewestMessage();
    return ok;
  } catch (error) {
    showToast(`The plan did not get to your coding program. ${reasonOf(error)}`, { tone: "failed" });
    return false;
  }
}
