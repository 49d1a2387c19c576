import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { showAppTab } from "#agent/browser/tabs/show-app-tab.ts";
import { onZerudoravozFixReady } from "#agent/ide-bridge/bridge-methods.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { whenChatsAreThere } from "#conversation/session/chat-store.ts";
import { notePastesHere } from "#conversation/session/pastes-here.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { onWindowEvent, sendWindowEvent, type WindowEvents } from "#platform/windows/window-events.ts";
import { approveXRayScope } from "#turn/answers/approve-xray-scope.ts";
import { approvePlan, executeApprovedPlan } from "#turn/answers/execute-approved-plan.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";
import { chatForFolder } from "#turn/sessions/chat-for-folder.ts";
import { compactChat } from "#turn/sessions/compact-chat.ts";
import { switchActiveWorkspace } from "#turn/sessions/switch-active-workspace.ts";
import { pauseToEditPlan } from "#turn/stop/pause-to-edit-plan.ts";
import { frameLayout } from "#ui/frame/frame-layout.ts";
import { tellRefusal } from "#ui/plans/tell-refusal.ts";
import { rootLayout } from "./root-layout.ts";

/** Answers what screens, services, other windows and coding programs ask of the whole window. Gives back what ends that. */
export function startRootEvents(): () => void {
  const stops = [
    onWindowEvent("daravor-set-pane-swapped", (isSwapped) =>
      frameLayout.setPaneSwapped(isSwapped ?? !frameLayout.getState().isPaneSwapped)),
    onWindowEvent("daravor-right-dock-tab-changed", (rightDockTab) => rootLayout.update((layout) => ({ ...layout, rightDockTab }))),
    onWindowEvent("daravor-ui-toggle-browser", toggleBrowser),
    onWindowEvent("daravor-switch-workspace", showWorkspace),
    onWindowEvent("daravor-open-bot-app", ({ isAgentsStep, ...app }) => {
      sendWindowEvent("daravor-open-right-dock", isAgentsStep ? { tab: "screen", preferSplitIfPlatformActive: true } : "screen");
      showAppTab(dockedBrowserAgent, app, { userInitiated: true });
    }),
    onWindowEvent("daravor-open-bot-market", (market) =>
      rootLayout.update((layout) => ({ ...layout, botMarketTab: market?.tab ?? "market" }))),
    onWindowEvent("daravor-approve-xray-scope", (approval) => void approveXRayScope(approval)),
    onWindowEvent("daravor-execute-approved-plan", (approval) =>
      void ("planId" in approval ? executeApprovedPlan(approval) : tellRefusal(approvePlan(approval.shown)))),
    onWindowEvent("daravor-pause-and-edit-plan", pauseToEditPlan),
    onWindowEvent("daravor-switch-company-workspace", (signal) => void switchActiveWorkspace(signal)),
    onWindowEvent("daravor-compact-session-context", () => void whenChatsAreThere(compactChat)),
    onWindowEvent("daravor-remote-fleet-prompt", (prompt) =>
      void import("#turn/relay/remote-prompt.ts").then(({ runRemotePrompt }) => runRemotePrompt(prompt))),
    onWindowEvent("daravor-webhook-received", (received) => void import("#turn/relay/service-events.ts").then(({ readServiceEvents }) => readServiceEvents(received))),
    onZerudoravozFixReady(dockedBrowserAgent, (message) => void answerProgram(message)),
  ];
  return () => stops.forEach((stop) => stop());
}

/** What that takes loads with the first message. */
async function answerProgram(message: BridgeMessage): Promise<void> {
  try {
    const { takeCodingAgentSignal } = await import("#turn/relay/coding-agent-signals.ts");
    await takeCodingAgentSignal(message);
  } catch (error) {
    console.error("[DaraVor Bridge] a message of a coding program came to nothing", error);
  }
}

function toggleBrowser(request: WindowEvents["daravor-ui-toggle-browser"]): void {
  const isClosed = dockedBrowserAgent.getState().viewMode === "closed";
  const op = request?.op ?? "toggle";
  if (op === "open" || (op === "toggle" && isClosed)) sendWindowEvent("daravor-open-right-dock", "screen");
  else dockedBrowserAgent.setViewMode("closed");
}

function showWorkspace({ workspace, subTab }: WindowEvents["daravor-switch-workspace"]): void {
  if (workspace === "chat") dockedBrowserAgent.setViewMode("closed");
  if (workspace === "browser") sendWindowEvent("daravor-open-right-dock", subTab ?? "screen");
  if (workspace === "command_center") sendWindowEvent("daravor-open-right-dock", { tab: subTab ?? "vyra_ide" });
  if (workspace === "studio") sendWindowEvent("daravor-open-right-dock", { tab: subTab ?? "plans" });
}

/** A pop-out has no chat of its own. Gives back what ends that. */
export function takeWorkspacePrompts(): () => void {
  return onBroadcast("daravor_workspace_bridge", ({ prompt, ownersWords = "", pastes = [], hasTyped, label, isAboutWholeProject, projectPath }) => {
    if (!prompt.trim()) return;
    notePastesHere(pastes);
    whenChatsAreThere(() => {
      const chat = projectPath && { sessionId: chatForFolder(projectPath) };
      void sendChatMessage(prompt.trim(), undefined, { isFromPanel: true, ownersWords, hasTyped, isAboutWholeProject, ...chat, ...(label && { compactDisplayLabel: label }) });
    });
  });
}
