import { startBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { runStepWithTimeout } from "#common/guards/step-timeout.ts";
import { startXrayMode } from "#conversation/limits/xray-mode.ts";
import { startChatSaving } from "#conversation/saving/chat-saving.ts";
import { loadChats } from "#conversation/saving/load-chats.ts";
import { chatsLoaded } from "#conversation/saving/saved-chats.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { inflightTask } from "#conversation/session/inflight-task.ts";
import { deviceSpecMonitor } from "#models/local/device-spec-monitor.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { tokenUsageMeter } from "#models/metering/token-usage-meter.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { loadSettings, startSettings, updateSettings } from "#settings/settings-store.ts";
import { startCardLockBinding } from "#workbench/card-context/card-lock-binding.ts";
import { getRunningTurn } from "#turn/turn-slot.ts";
import { turnState } from "#turn/turn-state.ts";
import { startRootEvents } from "./root-events.ts";

/** The studio opens without an archive that doesn't answer; its chats appear when it does. */
const chatPatienceMs = 10_000;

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
  startXrayMode();
  startChatSaving();
  void chatsLoaded.then(skipOnboarding);
  await runStepWithTimeout(loadChats, { timeoutMs: chatPatienceMs });
  startRootEvents();
  runInMainWindow(offerCrashedTask);
}

/** Whoever has chats has been here before. */
function skipOnboarding(chats: readonly ChatSession[]): void {
  if (chats.length === 0 || loadSettings().hasCompletedOnboarding) return;
  void updateSettings((settings) => ({ ...settings, hasCompletedOnboarding: true }));
}

function offerCrashedTask(): () => void {
  // This window becomes the main one when that closes, perhaps in the middle of a task of its own.
  if (!getRunningTurn()) turnState.patch({ crashRecovery: inflightTask.getState() });
  return () => {};
}
