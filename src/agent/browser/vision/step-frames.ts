import { normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import type { PicturedStep } from "#common/operations/step-frame-operations.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable } from "#platform/state/observable.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { webContentsIdOf } from "../page/script-methods.ts";
import { hideSecrets } from "./hide-secrets.ts";
import { capturePage, isChallengeWall } from "./take-picture.ts";
import type { VisionMethods } from "./vision-contract.ts";

/** These have nothing to do with the page. */
const unpictured = /^(?:save_memory|ask_zerudoravoz|read_project_file)$/i;

/** How many pictures of steps this window has had taken. With each, the host's list has grown. */
export const stepFrameCount = observable<number>(0);

export function makeStepFrames(agent: DockedBrowserAgent): VisionMethods["keepStepFrame"] {
  let wanted: Omit<PicturedStep, "webContentsId"> | null = null;
  let isAtWork = false;

  return ({ actionType, summary, url }) => {
    if (!url || url === "about:blank" || unpictured.test(actionType) || !getShellBridge()?.scrubberCaptureFrame) return;
    // Of all lines that a step writes, the last one says how it ended.
    wanted = { chatId: getTurnSessionId(), actionType, summary, url };
    if (!isAtWork) void work();
  };

  async function work(): Promise<void> {
    isAtWork = true;
    while (wanted) {
      await endOfStep(agent);
      const step = wanted;
      wanted = null;
      if (await keep(agent, step).catch(() => false)) stepFrameCount.update((count) => count + 1);
    }
    isAtWork = false;
  }
}

/** From then on the model thinks, and the page has time. */
function endOfStep(agent: DockedBrowserAgent): Promise<void> {
  if (!agent.isAgentActing) return Promise.resolve();
  return new Promise((resolve) => {
    const stop = agent.subscribe(({ isAgentActing }) => {
      if (isAgentActing) return;
      stop();
      resolve();
    });
  });
}

/** False when the page can't be pictured, or not without its secrets. */
async function keep(agent: DockedBrowserAgent, step: Omit<PicturedStep, "webContentsId">): Promise<boolean> {
  const isInChrome = agent.viewMode === "chrome";
  const view = agent.getActiveWebview();
  const webContentsId = isInChrome ? 0 : webContentsIdOf(view);
  if (webContentsId === null || agent.pageDialogs.has(agent.activeTabId)) return false;
  // What was read in the background is another page than the one in the dock.
  if (!isInChrome && normalizeUrlForComparison(view?.getURL() ?? "") !== normalizeUrlForComparison(agent.currentUrl)) return false;
  const secrets = isChallengeWall(agent) ? null : await hideSecrets(agent);
  try {
    if (secrets?.count === null) return false;
    // It ends when the page has drawn the dots.
    if (secrets?.count) await capturePage(agent);
    const kept = await getShellBridge()?.scrubberCaptureFrame?.({ ...step, webContentsId });
    return kept?.ok ?? false;
  } finally {
    void secrets?.show();
  }
}
