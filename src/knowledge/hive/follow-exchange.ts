/*
 * Starts the background work that links this installation to the exchange and gives back one
 * function that ends it. A regular pull, the outbox and the breaker each run on their own
 * subscription, while every change of the task in flight goes through one filter that decides
 * whether to look things up. The lookups' results are dropped here, since the lookups themselves
 * put what they learn into the shared stores.
 */
import { classifySessionRole } from "#common/prompts/session-role.ts";
import { isSmallTalkPrompt } from "#common/prompts/small-talk.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { inflightTask, type InflightTaskRecord } from "#conversation/session/inflight-task.ts";
import { runInMainWindow } from "#platform/windows/main-window.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { loadAddonRegistry } from "../addons/addon-registry.ts";
import { syncHiveBootstrapPack } from "./hive-bootstrap.ts";
import { hiveBreaker } from "./hive-breaker.ts";
import { gatherHiveIntelligence } from "./hive-lookups.ts";
import { flushHiveOutbox, followOutbox } from "./hive-outbox.ts";
import { recallRecipes } from "./incoming/kept-recipes.ts";
import { fetchTopSystemPlaybooks } from "./top-system-playbooks.ts";

const syncEveryMs = 30 * 60_000;

/** Keeps this installation and the exchange in line. Nothing waits for it. Gives back what ends that. */
export function followExchange(): () => void {
  void loadAddonRegistry();
  void recallRecipes();
  // The first task may have begun before.
  askForTask(inflightTask.getState());
  const stops = [runInMainWindow(syncRegularly), sendWhenBack(), followOutbox(), inflightTask.subscribe(askForTask)];
  return () => {
    // The breaker starts this timer itself when it trips, so none of the stops below would end it.
    hiveBreaker.stopRecoveryHeartbeat();
    stops.forEach((stop) => stop());
  };
}

function syncRegularly(): () => void {
  void syncHiveBootstrapPack();
  const timer = setInterval(() => void syncHiveBootstrapPack(), syncEveryMs);
  return () => clearInterval(timer);
}

function sendWhenBack(): () => void {
  // The breaker also tells of a changed count of waiting items. Comparing with the last known mode
  // lets only the step from offline to online start a flush.
  let wasOffline = hiveBreaker.isOffline();
  return hiveBreaker.subscribe(() => {
    const isBack = wasOffline && !hiveBreaker.isOffline();
    // Set before the flush, which counts the outbox and may thereby bring this listener back in.
    wasOffline = hiveBreaker.isOffline();
    if (isBack) void flushHiveOutbox();
  });
}

/** What comes in serves the later steps of the task. */
function askForTask(task: InflightTaskRecord | null): void {
  const atWork = getTaskAtWork();
  // It isn't new, or another window's.
  if (!task || task.completedSteps > 0 || atWork?.sessionId !== task.sessionId || isSmallTalkPrompt(task.originalPrompt)) return;
  const { directorQaEnabled } = loadSettings();
  const role = classifySessionRole(task.originalPrompt, { directorQaEnabled, configuredCodingMode: atWork.project?.workspaceState?.executionMode });
  void gatherHiveIntelligence(task.originalPrompt, task.currentUrl ?? "");
  void fetchTopSystemPlaybooks({
    userPrompt: task.originalPrompt, codingExecutionMode: role.cloudCodingExecutionMode, botRole: role.playbookBotRole,
  });
}
