import type { PlanSummary } from "#common/plans/plan-record.ts";
import { chatStore, findSession, getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { projectOfPlan } from "#plans/project/project-of-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { findProjectChat } from "./ensure-project-chat-session.ts";
import { openChatWithoutProject } from "./switch-active-workspace.ts";

/**
 * The agent has the folder, the accounts and the plans of its chat's project. So it works on a plan in the wanted chat only
 * where that is about the plan's project, else in the one that the plan comes from, unless that has gone or turned to another company.
 */
export function openChatOfPlan(plan: Pick<PlanSummary, "companyEntityId" | "projectPath" | "sessionId">, wantedId = plan.sessionId): string {
  const { projects } = projectHub.getState();
  const project = projectOfPlan(plan);
  const isAboutPlan = (chat: ListedChat) => {
    const itsProject = projectOfChat(chat, projects) ?? null;
    // The chat that the plan comes from may have begun a project for it.
    const mayBeAnother = chat.id === plan.sessionId || !plan.projectPath;
    return mayBeAnother ? companyOfProject(itsProject) === plan.companyEntityId : itsProject?.id === project?.id;
  };
  const chat = [wantedId, plan.sessionId, getCurrentChatSessionId()].flatMap((id) => findSession(id) ?? []).find(isAboutPlan) ?? (project && findProjectChat(project));
  if (chat) chatStore.setActiveSession(chat.id);
  else openChatWithoutProject();
  return getCurrentChatSessionId();
}
