import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectFolderHere } from "#platform/windows/other-browsers.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectOnScreen, shownProject } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { marksOfProject } from "./new-session.ts";
import { showProjectFolder, turnToProject } from "./turn-to-project.ts";

/**
 * The studio works for the project of the chat on screen, or for none where that has none. But a task keeps its own until
 * it is done: then only the owner's screens go with him to another chat. Gives back what ends that.
 */
export function followChatProject(): () => void {
  let followed = "";
  const follow = () => {
    const { busySessionId, activeSessionId } = chatStore.getState();
    const session = findSession(busySessionId ?? activeSessionId);
    const project = session && projectOfChat(session, projectHub.getState().projects);
    // With the end of a task too: one of an outside program may have turned the studio to another project. And the
    // projects may be there later than the chats.
    const moment = [busySessionId, session?.id, project?.id].join();
    if (moment === followed) return;
    followed = moment;
    if (session) workFor(project);
  };
  follow();
  let folder: string | undefined;
  const showFolder = () => {
    const project = projectOnScreen();
    // Each step of a task makes its project a new record, and another window may show another folder by now.
    if (project?.path === folder) return;
    folder = project?.path;
    showProjectFolder(project);
  };
  showFolder();
  let isOver = false;
  void projectHub.whenLoaded().then(() => {
    // What was last at work may have been so in another window.
    followed = "";
    if (!isOver) follow();
  });
  const tellHost = () => projectFolderHere.update(projectHub.getActiveProject()?.path ?? "");
  tellHost();
  const stops = [projectHub.subscribe(tellHost), () => void (isOver = true), chatStore.subscribe(follow), projectHub.subscribe(follow), shownProject.subscribe(showFolder)];
  return () => stops.forEach((stop) => stop());
}

/** A chat in which the agent has turned to another project belongs there from then on. */
export function moveChatToProject(sessionId: string, project: ProjectRecord): void {
  chatStore.updateSession(sessionId, (session) => ({ ...session, ...marksOfProject(project) }));
  void projectHub.linkSessionToProject(project.id, sessionId);
}

function workFor(project: ProjectRecord | undefined): void {
  if (project?.id === projectHub.getActiveProject()?.id) return;
  if (project) {
    void projectHub.selectProject(project.id);
    turnToProject(project);
  } else {
    projectHub.setProjectAside();
    dockedBrowserAgent.setProjectIdentityLock({});
  }
}
