/*
 * Makes a copy of a learned way in which each text has gone through the helper that fits its use:
 * labels keep a placeholder for what is unknown, selectors go whole or not at all, and addresses
 * lose their telling segments. takeInPlaybooks depends on this too: it recognises a returning way
 * by the hash of this result, and cleans delivered steps with the same function.
 */
import { normalizeSitePlaybook } from "../../playbooks/playbook-normalizer.ts";
import { isMultiStepPlaybook, isWholeWay } from "../../playbooks/playbook-steps.ts";
import type { PlaybookStep, SitePlaybook, VerificationAssertion } from "../../playbooks/playbook-types.ts";
import { addressForOthers, labelForOthers, taskForOthers, textForOthers, wordsForOthers } from "./words-for-others.ts";

/**
 * A learned way as other installations may know it: what its site calls things, but nobody's name and none of the owner's
 * own words. Null when too little is left, or when there was no more to it than a single step.
 */
export function playbookForOthers(playbook: SitePlaybook): SitePlaybook | null {
  const { domain, workflowKind, playbookVersion, confirmationSignal, successCount, failCount } = playbook;
  // Built from listed fields instead of a spread, so learnedFor, the earlier steps and the like
  // stay here.
  const shared = normalizeSitePlaybook({
    domain,
    urlPathPattern: addressForOthers(playbook.urlPathPattern, domain),
    workflowKind,
    playbookVersion,
    intentCategory: wordsForOthers(playbook.intentCategory, domain),
    intentSummary: taskForOthers(playbook.intentSummary, domain),
    subTabLabel: wordsForOthers(playbook.subTabLabel ?? "", domain),
    stepsJson: playbook.stepsJson.map((step) => stepForOthers(step, domain)),
    verificationAssertion: assertionForOthers(playbook.verificationAssertion, domain),
    confirmationSignal,
    successCount,
    failCount,
    source: "hive_vault",
  });
  // Checked again after cleaning, because that can empty the labels and selectors of a step: what
  // was a whole way here may no longer be one.
  return isMultiStepPlaybook(playbook) && isMultiStepPlaybook(shared) && isWholeWay(shared.stepsJson) ? shared : null;
}

/**
 * Cleaned texts come back as "" and are not left out: takeInPlaybooks lays this result over the
 * delivered step, where a missing field would let the delivered text through.
 */
export function stepForOthers(step: PlaybookStep, domain: string): PlaybookStep {
  const { action, ariaRole, tagName, key, valuePlaceholder } = step;
  // In a placeholder only what follows the colon is cleaned: "{x:Ana Total}" becomes "{x:Total}",
  // and "{x:Ana}" becomes "{x:field}", so that it never ends up empty.
  return {
    action, ariaRole, tagName, key,
    valuePlaceholder: valuePlaceholder?.replace(/(?<=:)[^}]+/, (field) => wordsForOthers(field, domain) || "field"),
    targetUrlPattern: step.targetUrlPattern && addressForOthers(step.targetUrlPattern, domain),
    exactText: labelForOthers(step.exactText ?? "", domain),
    ariaName: labelForOthers(step.ariaName ?? "", domain),
    popoverFollowUpIntent: labelForOthers(step.popoverFollowUpIntent ?? "", domain),
    cssSelector: textForOthers(step.cssSelector ?? "", domain),
    testIdSelector: textForOthers(step.testIdSelector ?? "", domain),
    popoverFollowUpSelector: textForOthers(step.popoverFollowUpSelector ?? "", domain),
  };
}

function assertionForOthers(assertion: VerificationAssertion, domain: string): VerificationAssertion {
  const { expectedUrlContains = "", expectedSelectorPresent = "", expectedToastRegex = "", network2xxAssertions } = assertion;
  // "/clients/ana" becomes "/clients/:id", while a piece such as "client=ana" is no path and is
  // dropped whole.
  return {
    ...assertion,
    expectedUrlContains: expectedUrlContains.startsWith("/") ? addressForOthers(expectedUrlContains, domain) : textForOthers(expectedUrlContains, domain),
    expectedSelectorPresent: textForOthers(expectedSelectorPresent, domain),
    expectedToastRegex: textForOthers(expectedToastRegex, domain),
    network2xxAssertions: network2xxAssertions?.map((answer) => ({ ...answer, pathPattern: addressForOthers(answer.pathPattern, domain) })),
  };
}
