/*
 * Turns a click that led on in place of a learned workflow's step into a repair of that workflow.
 * noteRepairedClick decides whether a click is such a case and which step it replaces;
 * attemptUniversalPlaybookStepHeal then stages the repair, and publishes the workflow once it is
 * promoted. Both look the workflow up by the same request and address, so the step's index fits
 * the workflow that is repaired.
 */
import { maxStepRepairsPerRun, stageSelfHealedStepRepair } from "#knowledge/playbooks/playbook-healing.ts";
import { findVerifiedHiveWorkflow } from "#knowledge/playbooks/playbook-lookup.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { publishLearned } from "./publish-learned.ts";
import type { LearningMethods } from "./session-memory-contract.ts";

export function makeStepRepairs(agent: DockedBrowserAgent): Pick<LearningMethods, "attemptUniversalPlaybookStepHeal"> {
  return {
    async attemptUniversalPlaybookStepHeal({ rawUrl, repairedLabel, repairedCssSelector, stepIndex = 0, confirmationSignal }) {
      const nothing = { staged: false, promoted: false, escalateToCloudTeacher: false };
      if (!rawUrl || !repairedLabel || agent.isWebviewChallengeScreen()) return nothing;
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
      // The count goes into the task's record, so the next repair of the same task starts from it.
      // The flag below is only ever raised here.
      agent.taskMemory.sessionStepRepairCount = repairCountUsed;
      if (escalateToCloudTeacher || repairCountUsed > maxStepRepairsPerRun) agent.taskMemory.pendingCloudTeacherRemapEscalation = true;
      if (promoted && healedMacro) publishLearned(healedMacro, confirmationSignal, rawUrl, repairedCssSelector);
      return { staged, promoted, escalateToCloudTeacher };
    },
  };
}

/** A click by the words of a learned workflow has led on, but the page calls the element otherwise by now. */
export function noteRepairedClick(agent: DockedBrowserAgent, wanted: string, label: string, rawUrl: string): void {
  // Names that differ just in case or outer spaces need no repair, and a click that left the
  // address unchanged has not shown that it led on.
  if (!label || isSame(wanted, label) || agent.currentUrl === rawUrl) return;
  const steps = findVerifiedHiveWorkflow(agent.lastUserPromptText || label, rawUrl)?.stepsJson ?? [];
  // A step without an exactText is compared by its ariaName.
  const stepIndex = steps.findIndex(({ action, exactText, ariaName }) => action === "click" && isSame(wanted, exactText || ariaName));
  if (stepIndex < 0) return;
  const repair = { rawUrl, repairedLabel: label, stepIndex, confirmationSignal: "url_progressed" };
  // Nobody waits for the repair, and its failure is dropped: the click itself has already worked.
  agent.attemptUniversalPlaybookStepHeal(repair).catch(() => {});
}

function isSame(one: string, other = ""): boolean {
  return one.trim().toLowerCase() === other.trim().toLowerCase();
}
