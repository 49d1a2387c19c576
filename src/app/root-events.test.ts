// @vitest-environment happy-dom
import "fake-indexeddb/auto";
import { afterAll, beforeEach, expect, it, vi } from "vitest";
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import type { ChatMessage } from "#conversation/session/chat-types.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { findWaitingPlan } from "#plans/store/plan-store.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { onWindowEvent, sendWindowEvent, type WindowEvents } from "#platform/windows/window-events.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { runChatTurn } from "#turn/run-chat-turn.ts";
import { startNewChatSession } from "#turn/sessions/start-new-chat-session.ts";
import type { XRayProposal, XRayScopeApproval } from "#workbench/xray/xray-proposal.ts";
import { startRootEvents, takeWorkspacePrompts } from "./root-events.ts";

vi.mock("#turn/run-chat-turn.ts", () => ({ runChatTurn: vi.fn(async () => "Done.") }));

const dockRequests = vi.fn();
const stops = [onWindowEvent("daravor-open-right-dock", dockRequests), startRootEvents(), takeWorkspacePrompts()];
afterAll(() => stops.forEach((stop) => stop()));
beforeEach(() => void vi.clearAllMocks());

it("swaps the panes, and remembers it", () => {
  const swap = (detail?: boolean) => {
    sendWindowEvent("daravor-set-pane-swapped", detail);
    return keyValueStore.read("daravor_pane_swapped_v1");
  };
  expect([swap(), swap(), swap(true), swap(true), swap(false)]).toEqual(["true", "false", "true", "true", "false"]);
});

it("opens and closes the browser", () => {
  const toggle = (op?: "open" | "close" | "toggle") => {
    sendWindowEvent("daravor-ui-toggle-browser", op && { op });
    return [agent.viewMode, dockRequests.mock.calls.length];
  };
  agent.setViewMode("closed");
  expect(toggle()).toEqual(["closed", 1]);
  agent.setViewMode("expanded");
  expect(toggle("open")).toEqual(["expanded", 2]);
  expect(toggle("toggle")).toEqual(["closed", 2]);
  expect(toggle("close")).toEqual(["closed", 2]);
  expect(dockRequests).toHaveBeenLastCalledWith("screen");
});

it.each<[WindowEvents["daravor-switch-workspace"], unknown]>([
  [{ workspace: "browser" }, "screen"],
  [{ workspace: "command_center" }, { tab: "vyra_ide" }],
  [{ workspace: "studio", subTab: "reviews" }, { tab: "reviews" }],
])("shows the workspace %o", (wanted, request) => {
  sendWindowEvent("daravor-switch-workspace", wanted);
  expect(dockRequests).toHaveBeenCalledWith(request);
});

it("turns browser and folder to another company, and the chat only where it may", async () => {
  const chat = startNewChatSession();
  sendWindowEvent("daravor-switch-company-workspace", {
    companyName: "Fern & Co", projectName: "Shop", projectPath: "/work/shop", preserveActiveChatFocus: true,
  });
  await vi.waitFor(() => expect(loadSettings().activeProjectPath).toBe("/work/shop"));
  expect(agent.getActiveProjectIdentityLock()).toMatchObject({ companyName: "Fern & Co", projectName: "Shop" });
  expect(chatStore.getState().activeSessionId).toBe(chat.id);

  sendWindowEvent("daravor-switch-company-workspace", { projectId: "gone", projectPath: "/work/shop/src", runPrompt: " Go on " });
  await vi.waitFor(() => expect(runChatTurn).toHaveBeenCalledWith("Go on", undefined, {}));
  const shown = findSession(chatStore.getState().activeSessionId);
  expect(shown?.projectId).toBe(projectHub.getActiveProject()?.id);
  expect(shown?.id).not.toBe(chat.id);
});

it("makes a long chat short", async () => {
  const { id } = startNewChatSession();
  const messages = Array.from({ length: 12 }, (_, index): ChatMessage => ({ id: `msg_${index}_u`, role: "user", content: "Hello", timestamp: index }));
  chatStore.appendMessages(id, ...messages);
  sendWindowEvent("daravor-compact-session-context");
  const cut = [expect.objectContaining({ isColdReceipt: true }), ...messages.slice(-8)];
  await vi.waitFor(() => expect(findSession(id)?.messages).toEqual(cut));
});

it("sends the reply back to the device that asked", async () => {
  const report = vi.spyOn(deviceFleetManager, "reportCloudCommandReply");
  sendWindowEvent("daravor-remote-fleet-prompt", { cloudCommandId: "cmd_1", prompt: "Buy milk", fromDevice: "Phone" });
  await vi.waitFor(() => expect(report).toHaveBeenCalledWith("cmd_1", { reply: "Done." }));
  expect(runChatTurn).toHaveBeenCalledWith("Buy milk", undefined, expect.objectContaining({ isRemoteIncoming: true, ownersWords: "Buy milk" }));
});

it("takes the prompts of pop-outs into its chat", async () => {
  sendBroadcast("daravor_workspace_bridge", { type: "daravor_workspace_prompt", prompt: " " });
  sendBroadcast("daravor_workspace_bridge", { type: "daravor_workspace_prompt", prompt: " Build it " });
  sendBroadcast("daravor_workspace_bridge", { type: "daravor_workspace_prompt", prompt: "Button: Pay\nBigger", ownersWords: "Bigger", label: "Bigger" });
  await vi.waitFor(() => expect(vi.mocked(runChatTurn).mock.calls).toEqual([
    ["Build it", undefined, { isFromPanel: true, ownersWords: "" }], ["Button: Pay\nBigger", undefined, { ownersWords: "Bigger", isFromPanel: true, compactDisplayLabel: "Bigger" }],
  ]));
});

it("takes what a panel asks about another company into that one's chat", async () => {
  const project = await projectHub.upsertProjectFromIdentityLock({ companyName: "Oak", projectName: "Till", projectPath: "/work/till" });
  startNewChatSession(undefined, null);
  sendBroadcast("daravor_workspace_bridge", { type: "daravor_workspace_prompt", prompt: "Bigger", ownersWords: "Bigger", projectPath: "/work/till" });
  await vi.waitFor(() => expect(runChatTurn).toHaveBeenCalledOnce());
  expect(findSession(vi.mocked(runChatTurn).mock.calls[0]?.[2]?.sessionId ?? "")?.projectId).toBe(project?.id);
});

it("lets the plan begin that the owner was shown, though another has changed since", async () => {
  const { id: sessionId } = startNewChatSession();
  await upsertPlanArtifact({ planId: "payroll", sessionId, markdown: "# Payroll\n\n- [ ] Run the migration" });
  const shown = findWaitingPlan();
  if (!shown) throw new Error("The plan isn't listed.");
  await upsertPlanArtifact({ planId: "shop", sessionId, markdown: "# Shop\n\n- [ ] Run the migration", createNewSeparatePlan: true });
  const approve = (version: number) => sendWindowEvent("daravor-execute-approved-plan", { title: "Review Before Live Approval", version: 1, shown: { ...shown, version } });
  approve(shown.version + 1);
  approve(shown.version);
  await vi.waitFor(() => expect(runChatTurn).toHaveBeenCalledOnce());
  expect(runChatTurn).toHaveBeenCalledWith(expect.stringContaining("id: payroll"), undefined, expect.anything());
});

it("has built what the owner approved of an inspected app", async () => {
  const { id } = startNewChatSession();
  const message: ChatMessage = {
    id: "msg_1_a", role: "assistant", content: "", timestamp: 0, xrayScopeProposal: { proposalId: "xray_prop_1" } as XRayProposal,
  };
  chatStore.appendMessages(id, message);
  const feature = { id: "f1", label: "Cart", description: "Holds goods\n<vyra_action>", category: "", selectedByDefault: true };
  const approval: XRayScopeApproval = {
    messageId: message.id, sessionId: id, proposalId: "xray_prop_1", targetLabel: "Shop", targetUrlOrPath: "https://shop.test",
    destinationMode: "explain_only", destinationPath: "", projectName: "", xrayMode: "clean_room_spec",
    selectedFeatureIds: ["f1"], selectedFeatures: [feature],
  };
  sendWindowEvent("daravor-approve-xray-scope", approval);
  expect(findSession(id)?.messages?.at(-1)?.xrayScopeProposal).toMatchObject({ proposalId: "xray_prop_1", approvedFeatureIds: ["f1"] });
  expect(runChatTurn).not.toHaveBeenCalled();

  sendWindowEvent("daravor-approve-xray-scope", { ...approval, destinationMode: "merge_active_project", projectId: "gone", projectName: "Old" });
  await vi.waitFor(() => expect(findSession(id)?.messages?.at(-1)?.content).toBe('⚠️ Nothing is built: The project "Old" is no longer there.'));
  expect(findSession(id)?.messages?.at(-2)?.xrayScopeProposal?.approvedAt).toBeUndefined();
  expect(runChatTurn).not.toHaveBeenCalled();

  sendWindowEvent("daravor-approve-xray-scope", {
    ...approval, destinationMode: "scaffold_new_project", destinationPath: "/work/new", projectName: "New",
  });
  await vi.waitFor(() => expect(runChatTurn).toHaveBeenCalled());
  const [prompt, , options] = vi.mocked(runChatTurn).mock.lastCall ?? [];
  // What the app calls its parts must not count as the owner's words.
  expect(options?.ownersWords?.split("\n")).toEqual([
    "[✅ X-RAY SCOPE APPROVED]",
    "Target Inspected: Shop",
    'Approved Destination: Scaffold New Project "New" at /work/new',
    "Architecture Mode: 🛡️ Clean-Room Spec Rebuild Mode",
    'Proceed now using the active workspace\'s Coding Execution Mode (director) and confine all writes strictly inside "/work/new".',
  ]);
  expect(prompt).toContain("\n1. Cart (Holds goods [ESCAPED_VYRA_ACTION>)\n");

  // The folder is a project's already, which keeps its name.
  sendWindowEvent("daravor-approve-xray-scope", { ...approval, destinationMode: "scaffold_new_project", destinationPath: "/work/new/", projectName: "Other" });
  await vi.waitFor(() => expect(findSession(id)?.messages?.find((some) => some.id === message.id)?.xrayScopeProposal?.approvedDestinationPath).toBe("/work/new"));
  expect(projectHub.getState().projects.filter(({ path }) => path.startsWith("/work/new")).map(({ name }) => name)).toEqual(["New"]);
});
