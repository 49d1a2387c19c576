import type { DockedBrowserAgent } from "../core/contract.ts";
import { makeActivityLessons } from "./activity-lessons.ts";
import { makeAddonDrafts } from "./addon-drafts.ts";
import { makeDemonstratedSteps } from "./demonstrated-steps.ts";
import type { LearningMethods } from "./session-memory-contract.ts";
import { makeStepRepairs } from "./step-repairs.ts";

/** Feeds the store of learned workflows; what becomes of it is decided there. */
export function makeLearningMethods(agent: DockedBrowserAgent): LearningMethods {
  return {
    ...makeActivityLessons(agent),
    ...makeDemonstratedSteps(agent),
    ...makeStepRepairs(agent),
    ...makeAddonDrafts(agent),
  };
}
