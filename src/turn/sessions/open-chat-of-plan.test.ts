// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { patchPlanArtifact, upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { moveChatToProject } from "./follow-chat-project.ts";
import { newSession } from "./new-session.ts";
import { openChatOfPlan } from "./open-chat-of-plan.ts";

async function makeProject(companyName: string, projectName: string): Promise<ProjectRecord> {
  const project = await projectHub.upsertProjectFromIdentityLock({ companyName, projectName, projectPath: `/work/${companyName} ${projectName}` });
  if (!project) throw new Error(`There is no project "${projectName}".`);
  return project;
}

/**
 * `more` is spread last: with a `planId` in it, the call saves over that plan instead of beginning
 * another.
 */
async function savePlan(project: ProjectRecord, sessionId: string, title: string, more = {}) {
  const saved = await upsertPlanArtifact({ companyEntityId: companyOfProject(project), projectPath: project.path, sessionId, markdown: `# ${title}\n\n- [ ] ${title}\n`, ...more });
  if (!saved.ok) throw new Error(saved.reason);
  return saved.fullPlan;
}

it("has a plan worked on for its own project, wherever its chat has gone and whatever is on screen", async () => {
  // Tea has two projects and two companies have a "Website", so neither the company nor the
  // project name alone can pick the right one.
  const [app, site, oak] = [await makeProject("Tea", "App"), await makeProject("Tea", "Website"), await makeProject("Oak", "Website")];
  chatStore.updateSessions(() => [
    newSession({ id: "oak", title: "", botId: "" }, oak), newSession({ id: "app", title: "", botId: "" }, app), newSession({ id: "site", title: "", botId: "" }, site),
  ]);
  const plan = await savePlan(site, "site", "Checkout");
  // A wanted chat other than the plan's own must match by project id. "app" fails that although it
  // is Tea's too, and so does "oak", so each falls back to "site".
  expect(["app", "oak", "site"].map((onScreen) => openChatOfPlan(plan, onScreen))).toEqual(["site", "site", "site"]);

  // The agent has opened another company's project in that chat.
  moveChatToProject("site", oak);
  // The plan's own chat is now Oak's and fails the company check, as does the open chat, which is
  // the same one. No other chat carries the Website's id, so a new one is made for it.
  openChatOfPlan(plan);
  expect(projectOnScreen()?.path).toBe(site.path);
  const others = await savePlan(oak, "oak", "Menu");
  const place = { companyEntityId: companyOfProject(oak), projectPath: oak.path, sessionId: "site", planId: plan.planId };
  // The plan is found by its id, although the call names Oak's company and path, and it keeps its
  // own company and project while the version goes from 1 to 2.
  expect(await patchPlanArtifact({ ...place, operations: [{ heading: "Rollback", content: "Switch it off." }] }))
    .toMatchObject({ fullPlan: { planId: plan.planId, companyEntityId: companyOfProject(site), projectPath: site.path, version: 2 } });
  // Saving the same single step again under its id gives version 2 with one step still: the text
  // is replaced, not added to.
  expect(await savePlan(oak, "oak", "Menu", { planId: others.planId })).toMatchObject({ version: 2, totalSteps: 1 });

  // Its chat is gone, and the one on screen is about the same project.
  chatStore.updateSessions((chats) => [newSession({ id: "later", title: "", botId: "" }, site), ...chats]);
  chatStore.setActiveSession("later");
  // No chat has the id "gone", so the open chat is tried next and matches by project id.
  expect(openChatOfPlan({ ...plan, sessionId: "gone" })).toBe("later");

  // Another project of the same company has a word to say.
  expect(await savePlan(app, "app", "Checkout", { planId: plan.planId })).toMatchObject({ version: 3, projectPath: site.path });
});
