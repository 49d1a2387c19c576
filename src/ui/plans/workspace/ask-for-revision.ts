import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { revisePlan } from "#turn/answers/revise-plan.ts";
import { showNewestMessage } from "../../chat/panel/message-to-show.ts";
import { tellRefusal } from "../tell-refusal.ts";

/** Has the agent write the plan's next version, in the chat on screen if that is about the plan's project. False when it can't. */
export async function askForRevision(plan: PlanArtifact, wish: string): Promise<boolean> {
  const { ok } = await tellRefusal(revisePlan(plan, wish, getCurrentChatSessionId()));
  if (ok) showNewestMessage();
  return ok;
}
