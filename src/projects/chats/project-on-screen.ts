import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { Observable } from "#platform/state/observable.ts";
import { isPanelWindow } from "#platform/windows/main-window.ts";
import { currentSettings, loadSettings } from "#settings/settings-store.ts";
import { projectHub } from "../hub/project-hub.ts";
import type { ProjectRecord } from "../hub/project-records.ts";
import { projectOfChat } from "./project-of-chat.ts";

/**
 * The project of the chat that the owner reads: his screens show it, and he means it by what he does there. The studio may
 * work for another one at the same time, and a task has its own in its facts.
 */
export function projectOnScreen(): ProjectRecord | null {
  const { projects } = projectHub.getState();
  const chat = findSession(chatStore.getState().activeSessionId);
  if (chat) return projectOfChat(chat, projects) ?? null;
  // A panel in a window of its own has no chats, and goes with the studio's.
  const folder = isPanelWindow() && loadSettings().activeProjectPath;
  return projects.find(({ path }) => folder && path === folder) ?? projectHub.getActiveProject();
}

/** False while a task keeps browser, tests and releases with another project. */
export function worksForProjectOnScreen(): boolean {
  return projectOnScreen()?.id === projectHub.getActiveProject()?.id;
}

/** The project on screen for what follows it. */
export const shownProject: Observable<ProjectRecord | null> = {
  getState: projectOnScreen,
  subscribe(listener) {
    let told = projectOnScreen();
    const tell = () => {
      const now = projectOnScreen();
      if (now === told) return;
      told = now;
      listener(now);
    };
    const ends = [chatStore.subscribe(tell), projectHub.subscribe(tell), currentSettings.subscribe(tell)];
    return () => ends.forEach((end) => end());
  },
};
