import type { PlanArtifact } from "#common/plans/plan-record.ts";
import { withAttachedContext } from "#conversation/reply/pill-block.ts";
import { pastedBesideWords } from "#conversation/session/others-words.ts";
import { pastesHere } from "#conversation/session/pastes-here.ts";
import { reopenPlanArtifact } from "#plans/store/changes/owners-changes.ts";
import { headOf, sectionNotesOf } from "#plans/store/plan-revision.ts";
import { workOnPlan } from "#plans/store/plan-store.ts";
import type { PlanChangeResult } from "#plans/store/plan-types.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import { openChatOfPlan } from "../sessions/open-chat-of-plan.ts";

/** Has the agent write the plan's next version, by the owner's wish and his notes, in the wanted chat if that is about the plan's project. */
export async function revisePlan(plan: PlanArtifact, wish: string, wantedChatId?: string): Promise<PlanChangeResult> {
  const reopened = await reopenPlanArtifact(plan);
  if (!reopened.ok) return reopened;
  const { planId, version, title } = plan;
  const changes = wish.trim();
  const notes = sectionNotesOf(headOf(plan));
  // Title and headings are the model's: the owner says neither, and they don't stand before his wish.
  const prompt = [
    `Revise the active blueprint (planId: "${planId}", currently v${version}) into Plan v${version + 1} using \`upsert_plan_artifact\`:`,
    changes && `Requested Changes: ${changes}`,
    notes && "Work in the attached section notes.",
  ].filter(Boolean).join("\n\n");
  const sessionId = openChatOfPlan(plan, wantedChatId);
  workOnPlan(plan);
  void sendChatMessage(withAttachedContext(prompt, notes && `[@plan Section Notes]:\n${notes}`), undefined, {
    sessionId,
    ownersWords: prompt,
    // A wish that he has pasted as a whole is his own.
    pasted: pastedBesideWords(changes, pastesHere()),
    hasTyped: changes !== "",
    compactDisplayLabel: `${changes || "Work in my notes"} (“${title}”)`,
  });
  return reopened;
}
