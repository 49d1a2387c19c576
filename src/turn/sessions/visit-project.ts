import { findSession } from "#conversation/session/chat-store.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import type { TurnRun } from "../turn-run.ts";
import { moveChatToProject } from "./follow-chat-project.ts";
import { turnToProject } from "./turn-to-project.ts";

/** The task goes on in another project. To look something up there, its chat needn't leave the one that it is about. */
export function visitProject(run: TurnRun, project: ProjectRecord): void {
  const chat = findSession(run.sessionId);
  const own = chat && projectOfChat(chat, projectHub.getState().projects);
  if (!own || own.id === project.id) {
    run.visit = null;
    return moveChatToProject(run.sessionId, project);
  }
  run.visit = { project, deedBefore: run.lastDeed };
  turnToProject(project);
}

/**
 * The chat stays there where the task has changed something, or has done nothing but go there, as the owner wished. And where a site wants him to sign
 * in: he saves that for the company whose page it is.
 */
export function endVisit({ sessionId, visit, hasChanged, lastDeed, stepLog }: TurnRun, { waitsForSignIn }: { waitsForSignIn: boolean }): void {
  if (!visit) return;
  const hasWorkedThere = hasChanged && lastDeed !== visit.deedBefore;
  if (waitsForSignIn || hasWorkedThere || stepLog.at(-1)?.startsWith("open_project")) moveChatToProject(sessionId, visit.project);
}
