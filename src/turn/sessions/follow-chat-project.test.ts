// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { takeTaskFacts } from "#agent/task/take-task-facts.ts";
import { activeWorkspaceId, workspaceOnScreen } from "#connectors/official-api/workspace.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { projectOnScreen, shownProject } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { followChatProject, moveChatToProject } from "./follow-chat-project.ts";
import { newSession } from "./new-session.ts";
import { switchActiveWorkspace } from "./switch-active-workspace.ts";

/**
 * The upsert can come back without a record, so this throws at once and the scenario works only
 * with real projects. For "Tea" the path is `/work/Tea`.
 */
async function makeProject(projectName: string): Promise<ProjectRecord> {
  const project = await projectHub.upsertProjectFromIdentityLock({ companyName: projectName, projectName, projectPath: `/work/${projectName}` });
  if (!project) throw new Error(`There is no project "${projectName}".`);
  return project;
}

// One scenario on shared stores: each stage starts from the busy chat, open chat and active
// project that the last one left, so the order matters.
it("works for the company of the chat on screen, but a task has its own to the end, and only the screens go with the owner", async () => {
  const [tea, oak] = [await makeProject("Tea"), await makeProject("Oak")];
  chatStore.updateSessions(() => [
    newSession({ id: "tea", title: "", botId: "" }, tea),
    newSession({ id: "oak", title: "", botId: "" }, oak),
    newSession({ id: "none", title: "", botId: "" }),
  ]);
  const stop = followChatProject();
  // Reads whom the studio works for, which can differ from `projectOnScreen()` while a chat is
  // busy.
  const company = () => projectHub.getActiveProject()?.name;

  chatStore.setActiveSession("tea");
  expect(company()).toBe("Tea");
  chatStore.setBusy("tea");
  chatStore.setActiveSession("oak");
  // The follower takes the busy chat before the open one, so the hub stays with Tea while the
  // screen and the saved path go to Oak.
  expect([company(), projectOnScreen()?.name, loadSettings().activeProjectPath]).toEqual(["Tea", "Oak", "/work/Oak"]);
  // Must stay empty: the hub turns to Tea and back below, but the owner's screen shows Oak
  // throughout.
  const seen: (string | undefined)[] = [];
  const stopSeeing = shownProject.subscribe((project) => void seen.push(project?.name));
  // A coding program's task may turn the studio to the project that it is about.
  await switchActiveWorkspace({ projectId: tea.id, preserveActiveChatFocus: true, silentVoice: true });
  chatStore.setBusy(null);
  expect([company(), loadSettings().activeProjectPath, seen]).toEqual(["Oak", "/work/Oak", []]);
  stopSeeing();

  // A prompt that waited begins while the owner reads elsewhere.
  chatStore.setBusy("tea");
  expect(company()).toBe("Tea");
  chatStore.setBusy(null);

  // What he begins meanwhile isn't the task's.
  chatStore.setBusy("tea");
  setTaskAtWork(takeTaskFacts({ sessionId: "tea", ownersWords: "" }));
  await projectHub.createNewProject({ name: "Elm" });
  // Elm becomes neither the task's workspace nor the one on screen.
  expect([company(), activeWorkspaceId(), workspaceOnScreen()]).toEqual(["Tea", tea.id, oak.id]);
  setTaskAtWork(null);
  chatStore.setBusy(null);

  // He turns to another company while a task runs.
  chatStore.setBusy("oak");
  await switchActiveWorkspace({ projectId: tea.id });
  // The switch moves only the screen. The hub and the docked browser's lock stay with Oak until
  // the chat is free.
  expect([company(), projectOnScreen()?.name, dockedBrowserAgent.getActiveProjectIdentityLock().projectName]).toEqual(["Oak", "Tea", "Oak"]);
  chatStore.setBusy(null);
  expect(company()).toBe("Tea");
  chatStore.setActiveSession("oak");

  // An outside program's task may leave the studio with another project.
  chatStore.setBusy("oak");
  // The open chat is Oak's all along, so only the change of the busy id makes the follower look
  // again and turn the hub back from Tea.
  await projectHub.selectProject(tea.id);
  chatStore.setBusy(null);
  expect(company()).toBe("Oak");

  chatStore.setActiveSession("none");
  expect([company(), projectOnScreen()]).toEqual([undefined, null]);
  // A chat without a project empties the lock, and the company name then falls back to the
  // studio's own.
  expect(dockedBrowserAgent.getActiveProjectIdentityLock().companyName).toBe("Vyra Bot Studio");
  chatStore.setActiveSession("oak");
  expect(company()).toBe("Oak");

  // Oak's chat is open here, so the new marks take effect only once "none" is opened.
  moveChatToProject("none", tea);
  chatStore.setActiveSession("none");
  expect(company()).toBe("Tea");
  stop();
});
