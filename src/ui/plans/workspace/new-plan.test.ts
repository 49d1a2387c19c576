// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { expect, it } from "vitest";
import { chatStore } from "#conversation/session/chat-store.ts";
import { startPlans } from "#plans/start-plans.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { plansState } from "#plans/store/plan-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { followChatProject } from "#turn/sessions/follow-chat-project.ts";
import { newSession } from "#turn/sessions/new-session.ts";
import { beginPlan } from "./new-plan.ts";

// Builds the case where the busy chat and the chat on screen belong to different companies, and
// checks that the new plan goes by the screen.
it("begins a plan for the company of the chat on screen, while a task runs for another one", async () => {
  const [tea = null, oak = null] = await Promise.all(["Tea", "Oak"].map((projectName) =>
    projectHub.upsertProjectFromIdentityLock({ companyName: projectName, projectName, projectPath: `/work/${projectName}` })));
  chatStore.updateSessions(() => [newSession({ id: "tea", title: "", botId: "" }, tea), newSession({ id: "oak", title: "", botId: "" }, oak)]);
  // Both have to listen before the sessions change below, or they would miss the switches.
  const stops = [followChatProject(), startPlans()];
  // The order makes the case: Tea is on screen when its task starts, and Oak comes to the front
  // while that task still runs.
  chatStore.setActiveSession("tea");
  chatStore.setBusy("tea");
  chatStore.setActiveSession("oak");
  // Checked before the plan is begun, too, so a failure here points to the following of the chat
  // and not to beginPlan.
  expect(plansState.getState().activeCompanyEntityId).toBe(companyOfProject(oak));

  await beginPlan();
  const { activeCompanyEntityId, shownPlanId, plans } = plansState.getState();
  expect(activeCompanyEntityId).toBe(companyOfProject(oak));
  // An array matches only at the same length, so this also proves that exactly one plan came about
  // and that it is the one shown.
  expect(plans).toMatchObject([{ planId: shownPlanId, sessionId: "oak", projectPath: "/work/Oak" }]);
  stops.forEach((stop) => stop());
});
