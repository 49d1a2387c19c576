import { nameTask } from "#knowledge/playbooks/matching/task-name.ts";
import { recentStepsOn } from "#knowledge/playbooks/route-candidates.ts";
import { parseSiteUrl } from "#knowledge/sites/site-address.ts";
import { recordSiteLearningRun } from "#knowledge/skills/site-learning.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { webContentsIdOf } from "../../page/script-methods.ts";

/** The task has succeeded: what was done on the site where a step has shown a result counts as one clean run, from its first step to its last. */
export function learnProvenRun(agent: DockedBrowserAgent): void {
  const { lastProof } = agent.taskMemory;
  agent.taskMemory.lastProof = null;
  if (!lastProof) return;
  const { url, pageTitle, signal } = lastProof;
  const executedSteps = recentStepsOn(url);
  recordSiteLearningRun({
    rawUrl: url,
    pageTitle,
    ...nameTask(agent.lastUserPromptText, parseSiteUrl(url).urlPathPattern, executedSteps),
    executedSteps,
    confirmationSignal: signal,
    observedUrlAfter: url,
    webContentsId: webContentsIdOf(agent.getActiveWebview()) ?? undefined,
  }).catch(() => {});
}
