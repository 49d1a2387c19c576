import type { PlanSummary } from "#common/plans/plan-record.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { isSamePlan, type PlanKey } from "./fetch-plan.ts";
import { companyOnScreen } from "./plan-company.ts";
import type { PlanDisplayPolicy } from "./plan-requests.ts";
import { countUnreadPlan, selectPlan } from "./plan-store.ts";

export function resolvePlanDisplayPolicy(displayMode = "both", isBrowserInteractiveOrManualCoop = false): PlanDisplayPolicy {
  const isQuiet = isBrowserInteractiveOrManualCoop || displayMode === "inline";
  return { incrementUnreadBadge: isQuiet, attachInlineChatPointer: displayMode !== "dock", autoOpenRightDock: !isQuiet };
}

function attachPlanToChat(sessionId: string, summary: PlanSummary): void {
  const reply = findSession(sessionId)?.messages.findLast(({ role }) => role === "assistant");
  if (reply) addPlanCard(sessionId, reply.id, summary);
}

/** Brings the cards of a plan up to date, in whichever chat they stand. */
export function refreshPlanCards(summary: PlanSummary): void {
  for (const { sessionId, messageId, cards } of findPlanCards(summary)) {
    const planArtifacts = cards.map((card) => (isSamePlan(card, summary) ? summary : card));
    chatStore.patchMessage(sessionId, messageId, { planArtifacts });
  }
}

/** For a plan that is deleted. Gives back what puts its cards where they stood. */
export function takeOffPlanCards(key: PlanKey): (summary: PlanSummary) => void {
  const places = findPlanCards(key);
  for (const { sessionId, messageId, cards } of places) {
    const others = cards.filter((card) => !isSamePlan(card, key));
    chatStore.patchMessage(sessionId, messageId, { planArtifacts: others.length > 0 ? others : undefined });
  }
  return (summary) => places.forEach(({ sessionId, messageId }) => addPlanCard(sessionId, messageId, summary));
}

/** Brings a plan before the owner after a change, under the newest reply of the chat that asked for it. */
export function showSavedPlan(summary: PlanSummary, policy: PlanDisplayPolicy, sessionId?: string): void {
  const { companyEntityId, planId, version } = summary;
  if (policy.attachInlineChatPointer && sessionId) attachPlanToChat(sessionId, summary);
  // The dock shows one company. A task for another one goes on unseen.
  const isOnScreen = companyEntityId === companyOnScreen.getState();
  if (isOnScreen) selectPlan(planId, version);
  if (policy.incrementUnreadBadge) countUnreadPlan();
  if (policy.autoOpenRightDock && isOnScreen) sendWindowEvent("daravor-open-right-dock", { tab: "plans", planId, version });
}

function addPlanCard(sessionId: string, messageId: string, summary: PlanSummary): void {
  const message = findSession(sessionId)?.messages.find(({ id }) => id === messageId);
  const others = (message?.planArtifacts ?? []).filter((card) => !isSamePlan(card, summary));
  chatStore.patchMessage(sessionId, messageId, { planArtifacts: [...others, summary] });
}

function findPlanCards(key: PlanKey): { sessionId: string; messageId: string; cards: PlanSummary[] }[] {
  return chatStore.getState().sessions.flatMap(({ id: sessionId, messages }) =>
    messages.flatMap(({ id: messageId, planArtifacts: cards }) =>
      cards?.some((card) => isSamePlan(card, key)) ? { sessionId, messageId, cards } : []));
}
