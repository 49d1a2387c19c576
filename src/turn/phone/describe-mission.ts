import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { rosterEntryOf } from "#bots/manager/roster-progress.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { getPlansWorkspaceSnapshot, isOpenPlan } from "#plans/store/plan-store.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import type { PhoneBot, PhoneMission, PhonePlan } from "#workbench/mission/phone/phone-mission.ts";
import { topicOfChat } from "../relay/device-chat-title.ts";
import { projectForPhone } from "./project-for-phone.ts";
import { readProjectWork } from "./project-work.ts";
import { replyToWish } from "./wished-changes.ts";
import { describeDeployment, describeReleases } from "./waiting-release.ts";

const mostPlans = 6;

/** What the owner's phone shows of this computer. */
export async function describeMission(): Promise<PhoneMission> {
  const project = projectForPhone();
  const { plans, activePlanId } = getPlansWorkspaceSnapshot();
  const plan = plans.find(({ planId }) => planId === activePlanId);
  return {
    projectName: project ? nameWithCompany(project) : "",
    ...(await readProjectWork(project?.path ?? "")),
    doneSteps: plan?.completedSteps ?? 0,
    totalSteps: plan?.totalSteps ?? 0,
    atWork: describeWork(),
    bots: describeBots(),
    activeBotId: botManager.getState().activeBotId,
    plans: listWaitingPlans().slice(0, mostPlans).map(describePlan),
    otherPlans: plans.filter((some) => !doesWait(some)).slice(0, mostPlans).map(describePlan),
    releases: await describeReleases(),
    goesOnline: describeDeployment(),
  };
}

export function listWaitingPlans(): PlanSummary[] {
  return getPlansWorkspaceSnapshot().plans.filter(doesWait);
}

function doesWait(plan: PlanSummary): boolean {
  return plan.requiresApproval && isOpenPlan(plan);
}

function describePlan(plan: PlanSummary): PhonePlan {
  const { planId, companyEntityId, version, title, topBullets, totalSteps } = plan;
  return { planId, companyEntityId, version, title, bullets: [...topBullets], totalSteps, reply: replyToWish(plan) };
}

function describeWork(): PhoneMission["atWork"] {
  const chat = findSession(chatStore.getState().busySessionId ?? "");
  if (!chat) return null;
  const { pendingApproval, agentStatusText } = dockedBrowserAgent;
  return { chatId: chat.id, chat: chat.isUntitled ? "" : topicOfChat(chat.title), step: pendingApproval ? "Waits for your answer" : agentStatusText };
}

function describeBots(): PhoneBot[] {
  const { bots, activeBotId } = botManager.getState();
  return bots.map(({ id, name, icon, category, shortDescription, facePresetId, autonomousChecklist }) => (
    { id, name, icon, category, shortDescription, facePresetId, ...rosterEntryOf(autonomousChecklist, id === activeBotId) }
  ));
}
