// Not built yet.
import type { LearningMethods } from "./session-memory-contract.ts";

/** The store of learned workflows comes first. */
export function makeLearningMethods(): LearningMethods {
  return {
    recordUserDemonstratedStep: () => {},
    attemptUniversalPlaybookStepHeal: async () => ({ staged: false, promoted: false, escalateToCloudTeacher: false }),
    maybeDraftColdAddonCandidate: () => {},
  };
}
