/*
 * Offers a step that was repaired during a run to the stored workflow it belongs to. The workflow
 * is looked up by prompt and address, the repair is staged against its hash, and the outcome goes
 * back into task memory, where the count of repairs carries over from one call to the next. Only a
 * promoted repair is published.
 */
import { maxStepRepairsPerRun, stageSelfHealedStepRepair } from "#knowledge/playbooks/playbook-healing.ts";
import { findVerifiedHiveWorkflow } from "#knowledge/playbooks/playbook-lookup.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import type { LearningMethods } from "../session-memory-contract.ts";
import { publishLearned } from "./publish-learned.ts";

export function makeStepRepairs(agent: DockedBrowserAgent): Pick<LearningMethods, "attemptUniversalPlaybookStepHeal"> {
  return {
    async attemptUniversalPlaybookStepHeal({ rawUrl, repairedLabel, repairedCssSelector, stepIndex = 0, confirmationSignal }) {
      const nothing = { staged: false, promoted: false, escalateToCloudTeacher: false };
      // Without an address or a label, or on a challenge screen, nothing is looked up and the
      // count stays as it was.
      if (!rawUrl || !repairedLabel || agent.isWebviewChallengeScreen()) return nothing;
      // The repaired label stands in for the request when no prompt is known.
      const workflow = findVerifiedHiveWorkflow(agent.lastUserPromptText || repairedLabel, rawUrl);
      if (!workflow?.playbookHash) return nothing;
      const { staged, promoted, escalateToCloudTeacher, repairCountUsed, healedMacro } = stageSelfHealedStepRepair({
        rawUrl,
        playbookHash: workflow.playbookHash,
        stepIndex,
        repairedStep: {
          action: "click",
          exactText: repairedLabel,
          ariaName: repairedLabel,
          ...(repairedCssSelector && { cssSelector: repairedCssSelector }),
          description: `Self-healed step "${repairedLabel}"`,
        },
        confirmationSignal,
        sessionRepairCount: agent.taskMemory.sessionStepRepairCount,
        pageTitle: agent.currentTitle,
      });
      // Written back even if nothing was staged, because the next call hands this number in again.
      agent.taskMemory.sessionStepRepairCount = repairCountUsed;
      // The flag is only ever raised here: a later repair that goes well doesn't take it back.
      if (escalateToCloudTeacher || repairCountUsed > maxStepRepairsPerRun) agent.taskMemory.pendingCloudTeacherRemapEscalation = true;
      // Not awaited, so the result returns before publishing has ended.
      if (promoted && healedMacro) publishLearned(healedMacro, confirmationSignal, rawUrl, repairedCssSelector);
      return { staged, promoted, escalateToCloudTeacher };
    },
  };
}
