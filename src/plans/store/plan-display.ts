import type { PlanKey, PlanSummary } from "#common/plans/plan-record.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { worksUnseen } from "#conversation/session/session-prompts.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { addCard, newestReplyIn, replaceCards } from "../message-cards.ts";
import { companyOnScreen } from "./plan-company.ts";
import { isSamePlan } from "./plan-key.ts";
import { loadPlansForCompany, noteUnseenPlan, plansOf, selectPlan } from "./plan-store.ts";
import type { PlanDisplayPolicy } from "./plan-types.ts";

export function resolvePlanDisplayPolicy(
  displayMode = loadSettings().planDisplayMode ?? "both", isBrowserInteractiveOrManualCoop = false,
): PlanDisplayPolicy {
  const isQuiet = isBrowserInteractiveOrManualCoop || displayMode === "inline";
  return { incrementUnreadBadge: isQuiet, attachInlineChatPointer: displayMode !== "dock", autoOpenRightDock: !isQuiet };
}

/**
 * Brings the cards of a plan up to date, in whichever open chat they stand; `refreshCardsOnOpening` does it for the others.
 */
export function refreshPlanCards(summary: PlanSummary): void {
  replaceCards("planArtifacts", (card) => isSamePlan(card, summary), [summary]);
}

/** Plans go on while the chats in which their cards stand are closed. Gives back what ends it. */
export function refreshCardsOnOpening(): () => void {
  const refreshed = new Set<string>();
  const refresh = () => {
    const { activeSessionId } = chatStore.getState();
    const messages = findSession(activeSessionId)?.messages;
    if (!messages || refreshed.has(activeSessionId)) return;
    refreshed.add(activeSessionId);
    const cards = messages.flatMap(({ planArtifacts = [] }) => planArtifacts);
    for (const company of new Set(cards.map(({ companyEntityId }) => companyEntityId))) {
      void loadPlansForCompany(company).then(() => {
        const isOlder = (plan: PlanSummary) => cards.some((card) => isSamePlan(card, plan) && card.updatedAt < plan.updatedAt);
        plansOf(company).filter(isOlder).forEach(refreshPlanCards);
      });
    }
  };
  refresh();
  return chatStore.subscribe(refresh);
}

/** For a plan that is deleted. Gives back what puts its cards where they stood. */
export function takeOffPlanCards(key: PlanKey): (summary: PlanSummary) => void {
  const places = replaceCards("planArtifacts", (card) => isSamePlan(card, key), []);
  return (summary) => places.forEach((place) => addCard("planArtifacts", place, summary, (card) => isSamePlan(card, key)));
}

/** Brings a plan before the owner after a change, under the newest reply of the chat that asked for it. */
export function showSavedPlan(summary: PlanSummary, policy: PlanDisplayPolicy, sessionId?: string): void {
  const { companyEntityId, planId, version } = summary;
  const reply = policy.attachInlineChatPointer && sessionId ? newestReplyIn(sessionId) : undefined;
  if (reply) addCard("planArtifacts", reply, summary, (card) => isSamePlan(card, summary));
  // The dock shows one company. A task for another one, or in a chat that the owner has left, goes on unseen.
  const isOnScreen = companyEntityId === companyOnScreen.getState() && !worksUnseen(summary.sessionId);
  if (isOnScreen) selectPlan(planId, version, companyEntityId);
  const opensDock = policy.autoOpenRightDock && isOnScreen;
  const mayStayUnseen = policy.autoOpenRightDock ? !isOnScreen || policy.leavesOwnerAtWork : policy.incrementUnreadBadge;
  // Once the dock shows the plans, it takes the count back.
  if (mayStayUnseen) noteUnseenPlan(summary);
  if (opensDock) sendWindowEvent("daravor-open-right-dock", { tab: "plans", planId, version, preferSplitIfPlatformActive: policy.leavesOwnerAtWork });
}
