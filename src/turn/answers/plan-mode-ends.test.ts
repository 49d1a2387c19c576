// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { beforeEach, expect, it, vi } from "vitest";
import { chosenExecutionMode, setExecutionMode } from "#conversation/limits/execution-mode.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { followModeCommand, followSwitchOfMode } from "../prepare/mode-of-prompt.ts";
import { sendChatMessage } from "../send-chat-message.ts";
import type { TurnRun } from "../turn-run.ts";
import { executeApprovedPlan } from "./execute-approved-plan.ts";

// The automatic mock returns undefined, so executeApprovedPlan ends without a real turn, and its
// call can be counted.
vi.mock("../send-chat-message.ts");
// Starting from planning, "act" shows that something switched the mode, and "plan" that the words
// left it alone.
beforeEach(() => setExecutionMode("plan"));

it("ends planning with the owner's yes to the plan, else nothing of it could be done", async () => {
  const companyEntityId = companyOnScreen.getState();
  // The plan has to be stored first: workOnApprovedPlan returns before it sets the mode when the
  // fetch finds none.
  await upsertPlanArtifact({ planId: "move", sessionId: "chat", companyEntityId, markdown: "# Move it\n\n- [ ] Pack" });
  // With true here the mode would stay "plan", as handing the work to a coding program doesn't
  // switch it.
  await executeApprovedPlan({ planId: "move", companyEntityId, dispatchedToZerudoravoz: false });
  expect(sendChatMessage).toHaveBeenCalledOnce();
  expect(chosenExecutionMode.getState()).toBe("act");
});

it.each([["⚡ Proceed & Execute", "act"], ["Only look, change nothing", "plan"], ["yes do it", "plan"]])("on the phone, after %j the mode is %s", (ownersWords, mode) => {
  followSwitchOfMode(ownersWords);
  expect(chosenExecutionMode.getState()).toBe(mode);
});

// "Go ahead" without a word of building keeps planning on, and so does "build it" inside a
// question.
it.each([["Go ahead and build it", "act"], ["Looks good, build it now please", "act"], ["Go ahead", "plan"], ["How would you build it?", "plan"]])("after %j the mode is %s", (ownersWords, mode) => {
  followModeCommand({ ownersWords, isOwnersPrompt: true, task: {} } as TurnRun);
  expect(chosenExecutionMode.getState()).toBe(mode);
});
