import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { marksOfProject } from "./new-session.ts";
import { projectOfChat } from "./project-of-chat.ts";
import { turnToProject } from "./turn-to-project.ts";

/**
 * The studio works for the project of the chat on screen, but a task keeps its own until it is done: in another chat the
 * owner only reads meanwhile. Gives back what ends that.
 */
export function followChatProject(): () => void {
  let followedId = "";
  const follow = () => {
    const session = findSession(chatAtWork());
    if (!session || session.id === followedId) return;
    followedId = session.id;
    const { projects, activeProjectId } = projectHub.getState();
    const project = projectOfChat(session, projects);
    if (!project || project.id === activeProjectId) return;
    void projectHub.selectProject(project.id);
    turnToProject(project);
  };
  follow();
  return chatStore.subscribe(follow);
}

/** A chat in which the agent has turned to another project belongs there from then on. */
export function moveChatToProject(sessionId: string, project: ProjectRecord): void {
  chatStore.updateSession(sessionId, (session) => ({ ...session, ...marksOfProject(project) }));
  void projectHub.linkSessionToProject(project.id, sessionId);
}

function chatAtWork(): string {
  const { busySessionId, activeSessionId } = chatStore.getState();
  return busySessionId ?? activeSessionId;
}
