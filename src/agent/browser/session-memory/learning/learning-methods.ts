import type { DockedBrowserAgent } from "../../core/contract.ts";
import type { LearningMethods } from "../session-memory-contract.ts";

/** Nobody waits for what is learned, so all that belongs to it loads once there is something to learn. */
export function makeLearningMethods(agent: DockedBrowserAgent): LearningMethods {
  let opened: Promise<LearningMethods> | undefined;
  const lessons = () => (opened ??= import("./lessons.ts").then(({ makeLessons }) => makeLessons(agent)));
  const tell = (learn: (methods: LearningMethods) => void) => void lessons().then(learn).catch(() => {});
  return {
    learnFromStep: (step) => tell((methods) => methods.learnFromStep(step)),
    learnFromActivity: (entry) => tell((methods) => methods.learnFromActivity(entry)),
    recordUserDemonstratedStep: (step) => tell((methods) => methods.recordUserDemonstratedStep(step)),
    endLearnedWay: (hasSucceeded) => tell((methods) => methods.endLearnedWay(hasSucceeded)),
    maybeDraftColdAddonCandidate: (...page) => tell((methods) => methods.maybeDraftColdAddonCandidate(...page)),
    attemptUniversalPlaybookStepHeal: async (repair) => (await lessons()).attemptUniversalPlaybookStepHeal(repair),
  };
}
