import { withAttachedContext } from "#conversation/ledger/prompt-user-text.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { fetchPlanArtifact } from "#plans/store/fetch-plan.ts";
import { headOf, sectionNotesOf } from "#plans/store/plan-revision.ts";
import type { WindowEvents } from "#platform/windows/window-events.ts";
import { sendChatMessage } from "./send-chat-message.ts";

/** The agent sets to work in the chat that the plan comes from, or stands by while a coding program does the work. */
export async function executeApprovedPlan({
  planId, companyEntityId, dispatchedToZerudoravoz,
}: WindowEvents["daravor-execute-approved-plan"]): Promise<void> {
  const plan = await fetchPlanArtifact(planId, companyEntityId);
  if (!plan) return;
  const { title, version, sessionId } = plan;
  // The title is the model's: only what the owner sees names it, for the prompt counts as his own words.
  const approved = `✅ Approved Blueprint (Plan v${version}, id: ${planId})`;
  const task = dispatchedToZerudoravoz
    ? `${approved} and dispatched the build directive directly to Zerudoravoz over the bridge. Confirm what milestone was just handed off to Zerudoravoz (do not edit application source files yourself) and stand by for its fix_ready signal.`
    : `${approved}. Execute the phased checklist step-by-step now and verify each milestone.`;
  const notes = sectionNotesOf(headOf(plan));
  const prompt = notes ? `${task}\n\nIncorporate the attached section notes during execution.` : task;
  // The owner may have approved it from another chat, and wants to see what comes of it.
  if (findSession(sessionId)) chatStore.setActiveSession(sessionId);
  await sendChatMessage(withAttachedContext(prompt, notes && `[@plan Section Notes]:\n${notes}`), undefined, {
    compactDisplayLabel: `✅ Approved “${title}”`,
  });
}
