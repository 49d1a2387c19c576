/*
 * Joins the separate groups of lessons into one set of methods that all work on the same agent and
 * its task memory. A later group would replace a method of the same name from an earlier one.
 */
import type { DockedBrowserAgent } from "../../core/contract.ts";
import type { LearningMethods } from "../session-memory-contract.ts";
import { makeActivityLessons } from "./activity-lessons.ts";
import { makeAddonDrafts } from "./addon-drafts.ts";
import { makeDemonstratedSteps } from "./demonstrated-steps.ts";
import { endLearnedWay } from "./learned-way.ts";
import { learnProvenRun } from "./proven-run.ts";
import { makeStepLessons } from "./step-lessons.ts";
import { makeStepRepairs } from "./step-repairs.ts";

/** Feeds the store of learned workflows; what becomes of it is decided there. */
export function makeLessons(agent: DockedBrowserAgent): LearningMethods {
  return {
    ...makeActivityLessons(agent),
    ...makeStepLessons(agent),
    ...makeDemonstratedSteps(agent),
    ...makeStepRepairs(agent),
    ...makeAddonDrafts(agent),
    // Proven steps are recorded only on success, and after the learned way has been ended.
    endLearnedWay(hasSucceeded) {
      endLearnedWay(agent, hasSucceeded);
      if (hasSucceeded) learnProvenRun(agent);
    },
  };
}
