// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { botManager } from "#bots/manager/bot-manager.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { followChatProject } from "#turn/sessions/follow-chat-project.ts";
import { newSession } from "#turn/sessions/new-session.ts";
import { toasts } from "../../kit/overlays/show-toast.ts";
import { handleInterfaceCommand } from "./interface-commands.ts";

it("goes to the project of that name before others of its company, and stays in one where only the company is named", async () => {
  const makeProject = (companyName: string, projectName: string) =>
    projectHub.upsertProjectFromIdentityLock({ companyName, projectName, projectPath: `/work/${companyName}/${projectName}` });
  const oak = await makeProject("Oak", "Website");
  // One of the three is called like its company, and "Website" exists at Oak as well: these are
  // the two cases in which a name alone can mislead.
  for (const name of ["Tea Shop", "Website", "Loyalty App"]) await makeProject("Tea Shop", name);
  chatStore.updateSessions(() => [newSession({ id: "oak", title: "", botId: "" }, oak)]);
  chatStore.setActiveSession("oak");
  const stop = followChatProject();
  const after = async (words: string) => {
    const isDone = handleInterfaceCommand(words);
    // A timer fires after the promise callbacks already queued, so what the command set off that
    // way has run before the screen is read.
    await new Promise((resolve) => setTimeout(resolve));
    return isDone ? `${projectOnScreen()?.path}: ${toasts.getState().at(-1)?.text}` : "for the model";
  };
  expect(await after("switch project to Tea Shop")).toBe("/work/Tea Shop/Tea Shop: Switched to Tea Shop");
  expect(await after("switch project to Loyalty App")).toBe("/work/Tea Shop/Loyalty App: Switched to Loyalty App");
  // Loyalty App is on screen and its company matches too, yet the project that bears the name
  // itself wins.
  expect(await after("switch project to Tea Shop")).toBe("/work/Tea Shop/Tea Shop: Switched to Tea Shop");
  // Two companies have a Website and neither is on screen, so nothing is switched.
  expect(await after("switch project to Website")).toBe("for the model");
  await botManager.programOrUpgradeBot({ name: "Max (Oak)" });
  // "Oak" is a company, so it isn't taken as a name of the bot "Max (Oak)"; the toast names the
  // company because no project is called Oak.
  expect(await after("switch to Oak")).toBe("/work/Oak/Website: Switched to Oak");
  stop();
});
