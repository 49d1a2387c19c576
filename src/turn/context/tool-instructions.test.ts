// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { storeIntentClassification } from "#conversation/intent/session-intent.ts";
import { makeClassification, type TaskIntentKind } from "#conversation/intent/task-intent.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { detectXRayCue } from "#workbench/xray/xray-scope.ts";
import { buildToolInstructionBlocks, buildToolsOnDemand } from "./tool-instructions.ts";

vi.mock("#workbench/xray/xray-scope.ts", { spy: true });

function classify(kind: TaskIntentKind): void {
  const facts = { confidence: 1, isReadOnly: true, shouldReplyOverBridge: false, normalizedGoal: "", source: "fast_path" } as const;
  storeIntentClassification("default_session", makeClassification({ kind, ...facts }));
}

it("offers the X-Ray tools for a cue, unless the chat is about something else", () => {
  const blocks = () => buildToolInstructionBlocks("Take it apart", false);
  expect(blocks()).toBe("");
  vi.mocked(detectXRayCue).mockReturnValue({ kind: "explain" });
  expect(blocks()).toContain("PROGRESSIVE X-RAY");
  classify("web_data_harvest");
  expect(blocks()).toBe("");
  classify("xray_architecture_recon");
  expect(blocks()).toContain("PROGRESSIVE X-RAY");
});

it("says that no coding program is there when the owner speaks of one", () => {
  expect(buildToolInstructionBlocks("Let the coding program raise the discount", false)).toContain("none is connected");
  expect(buildToolInstructionBlocks("Raise the discount", false)).not.toContain("CODING PROGRAM");
});

it("names what the owner's trades work with to any bot, once he uses a bot for one", async () => {
  expect(buildToolsOnDemand("What's new?")).toBe("");
  await botManager.pinStarterBotIds(["official-field-service-estimator"]);
  expect(buildToolsOnDemand("What's new?")).toMatch(/^FOR THE OWNER'S BUSINESS.+update_buyer_stacks/);
});

it("tells why a coding program has not done its task", async () => {
  Object.assign(dockedBrowserAgent, { remoteBridgeUrl: "https://other.test" });
  const { id = "" } = (await projectHub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/work/tea" })) ?? {};
  await projectHub.acquireTurnBatonForCodingAgent({ projectId: id, milestoneTitle: "Discount" });
  expect(buildToolInstructionBlocks("What about the discount?", false)).toContain("at work on “Discount” now");
  await projectHub.handleWatchdogStuckDeadlock(id, "Slow");
  expect(buildToolInstructionBlocks("What about the discount?", false)).toContain("“Discount” was stopped. It took more than 20 minutes.");
});
