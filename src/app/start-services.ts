import { startBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { startChatSaving } from "#conversation/session/chat-saving.ts";
import { inflightTask } from "#conversation/session/inflight-task.ts";
import { loadChats } from "#conversation/session/load-chats.ts";
import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { loadSettings, startSettings, updateSettings } from "#settings/settings-store.ts";
import { startCardLockBinding } from "#workbench/card-context/card-lock-binding.ts";
import { turnState } from "#turn/turn-state.ts";
import { startRootEvents } from "./root-events.ts";

/** Wakes every service, in the order in which they lean on each other. They run as long as the window. */
export async function startServices(): Promise<void> {
  startSettings();
  tokenUsageMeter.start();
  deviceSpecMonitor.startFrameStallWatchdog();
  localModelHost.start();
  botManager.start();
  projectHub.start();
  startBrowserAgent();
  startCardLockBinding();
  startChatSaving();
  await loadChats(skipOnboarding);
  startRootEvents();
  runInMainWindow(offerCrashedTask);
}

/** Whoever has chats has been here before. */
function skipOnboarding(): void {
  if (!loadSettings().hasCompletedOnboarding) void updateSettings((settings) => ({ ...settings, hasCompletedOnboarding: true }));
}

function offerCrashedTask(): () => void {
  turnState.patch({ crashRecovery: inflightTask.getState() });
  return () => {};
}
