/*
 * Gathers one snapshot of this computer for the phone: projects, chats, plans, bots, releases and
 * the task at work. The project chosen for the phone comes first, since its company and folder
 * decide which plans, changes and releases go in. Most of it is read from stores at once, while
 * the project's files and the releases are awaited. The result is compared as text by its caller,
 * so a value that changes at each call would have the whole mission sent every time.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { rosterEntryOf } from "#bots/manager/roster-progress.ts";
import type { PlanSummary } from "#common/plans/plan-record.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { hideSpokenSecrets } from "#common/vault/hide-spoken-secrets.ts";
import { hasMessages } from "#conversation/saving/saved-chats.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { isChatOfDevice } from "#devices/fleet/remote/chat-names.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { planOfFolder } from "#plans/store/plan-of-folder.ts";
import { getPlansWorkspaceSnapshot, isOpenPlan } from "#plans/store/plan-store.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import type { PhoneBot, PhoneMission, PhonePlan } from "#workbench/mission/phone/phone-mission.ts";
import { topicOfChat } from "../relay/device-chat-title.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { turnState } from "../turn-state.ts";
import { findPageOfWork } from "./page-of-work.ts";
import { projectForPhone } from "./project-for-phone.ts";
import { readProjectWork } from "./project-work.ts";
import { replyToWish } from "./wished-changes.ts";
import { describeDeployment, describeReleases } from "./waiting-release.ts";

/**
 * Counts for the waiting and the other plans separately, so up to twelve are sent.
 */
const mostPlans = 6;
/**
 * Also a limit for each of two lists: chats begun on a device and chats begun here.
 */
const mostChats = 40;
const longestName = 60;

/** What the owner's phone shows of this computer. */
export async function describeMission(): Promise<PhoneMission> {
  const project = projectForPhone();
  const { projects } = projectHub.getState();
  const { sessions } = chatStore.getState();
  const phoneChats = sessions.filter(({ id }) => isChatOfDevice(id)).slice(0, mostChats);
  const chatsBegunHere = sessions.filter((chat) => !isChatOfDevice(chat.id) && hasMessages(chat)).slice(0, mostChats);
  const { plans: listed, activePlanId } = getPlansWorkspaceSnapshot();
  // The computer may have another company's on screen.
  const company = companyOfProject(project);
  const plans = listed.filter(({ companyEntityId }) => companyEntityId === company);
  // Chosen among this company's plans only; without a project the folder is an empty text. Where
  // no plan is found, the step counts below are 0.
  const plan = planOfFolder({ plans, activePlanId }, project?.path ?? "");
  return {
    projectName: project ? nameWithCompany(project) : "",
    projectId: project?.id ?? "",
    projects: projects.map((one) => ({ id: one.id, name: nameWithCompany(one) })),
    openProjectId: projectOnScreen()?.id ?? "",
    chatProjects: Object.fromEntries([...phoneChats, ...chatsBegunHere].map((chat) => [chat.id, projectOfChat(chat, projects)?.id ?? ""])),
    chats: chatsBegunHere.map((chat) => (
      { id: chat.id, title: nameForPhone(chat) || chat.title, botId: chat.botId, companyName: chat.companyName || chat.projectName || "", updatedAt: chat.updatedAt }
    )),
    ...(await readProjectWork(project?.path ?? "")),
    doneSteps: plan?.completedSteps ?? 0,
    totalSteps: plan?.totalSteps ?? 0,
    atWork: describeWork(),
    waitingChats: turnState.getState().waitingPrompts.map(({ sessionId }) => sessionId),
    pageOfWork: findPageOfWork()?.url ?? "",
    bots: describeBots(),
    activeBotId: botManager.getState().activeBotId,
    plans: listWaitingPlans().slice(0, mostPlans).map(describePlan),
    otherPlans: plans.filter((some) => !doesWait(some)).slice(0, mostPlans).map(describePlan),
    releases: await describeReleases(project?.path),
    goesOnline: describeDeployment(),
  };
}

/**
 * Spans all companies, unlike otherPlans above: a plan that waits is shown whatever project the
 * phone is on. Decisions are checked against this same list, so a plan left out here can't be
 * approved or changed from the phone.
 */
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

/** He has taken the browser over at the computer, and is out by now. Whatever he writes gives it back. */
const handBack = "Paused: write “go on” to hand the browser back";

function describeWork(): PhoneMission["atWork"] {
  const chat = findSession(chatStore.getState().busySessionId ?? "");
  // Null means that no task is at work, or that its chat isn't found.
  if (!chat) return null;
  const { pendingApproval, isStepHeld, agentStatusText } = dockedBrowserAgent;
  // A question that is open wins over a held step, as nothing goes on before it is answered.
  const step = pendingApproval ? "Waits for your answer" : isStepHeld ? handBack : agentStatusText;
  return { chatId: chat.id, chat: nameForPhone(chat), step };
}

/** One that has no name yet is known by what he has asked there. */
export function nameForPhone(chat: ListedChat): string {
  // Titles may begin with the device's name, which the phone doesn't need.
  if (!chat.isUntitled) return topicOfChat(chat.title);
  const turn = getRunningTurn();
  // Secrets are hidden before the text is cut, because half a password at the cut might not be
  // recognised. The name is empty unless this very chat has the running turn, so callers bring
  // their own fallback.
  return turn?.sessionId === chat.id ? shorten(oneLine(hideSpokenSecrets(turn.request)), longestName) : "";
}

function describeBots(): PhoneBot[] {
  const { bots, activeBotId } = botManager.getState();
  // Only the active bot is passed as such to rosterEntryOf; its result is spread last and would
  // win over a field of the same name.
  return bots.map(({ id, name, icon, category, shortDescription, facePresetId, pinnedToSidebar, autonomousChecklist }) => (
    { id, name, icon, category, shortDescription, facePresetId, pinnedToSidebar, ...rosterEntryOf(autonomousChecklist, id === activeBotId) }
  ));
}
