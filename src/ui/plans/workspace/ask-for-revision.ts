import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { withAttachedContext } from "#conversation/reply/pill-block.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { reopenPlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { headOf, sectionNotesOf } from "#plans/store/plan-revision.ts";
import { workOnPlan } from "#plans/store/plan-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { openChatOfPlan } from "#turn/sessions/open-chat-of-plan.ts";
import { showNewestMessage } from "../../chat/panel/message-to-show.ts";
import { tellRefusal } from "../tell-refusal.ts";

/** Has the agent write the plan's next version, in the chat on screen if that is about the plan's project. False when it can't. */
export async function askForRevision(plan: PlanArtifact, wish: string): Promise<boolean> {
  const sessionId = getCurrentChatSessionId();
  const reopened = await tellRefusal(reopenPlanArtifact(plan));
  if (!reopened.ok) return false;
  const { planId, version, title } = plan;
  const changes = wish.trim();
  const notes = sectionNotesOf(headOf(plan));
  // Title and headings are the model's: the owner says neither, and they don't stand before his wish.
  const prompt = [
    `Revise the active blueprint (planId: "${planId}", currently v${version}) into Plan v${version + 1} using \`upsert_plan_artifact\`:`,
    changes && `Requested Changes: ${changes}`,
    notes && "Work in the attached section notes.",
  ].filter(Boolean).join("\n\n");
  const chatId = openChatOfPlan(plan, sessionId);
  workOnPlan(plan);
  void sendChatMessage(withAttachedContext(prompt, notes && `[@plan Section Notes]:\n${notes}`), undefined, {
    sessionId: chatId,
    ownersWords: prompt,
    hasTyped: changes !== "",
    compactDisplayLabel: `${changes || "Work in my notes"} (“${title}”)`,
  });
  showNewestMessage();
  return true;
}
