import type { ToolGroup } from "./tool-facts.ts";

const noPlans = { waitsFor: "the studio keeps no plans so far", instead: "Write the plan in your reply, as plain text." } as const;

/** Plans, and the second opinions on them. Planning changes nothing but plans, so plan mode leaves it. */
export const planToolFacts = {
  create_plan_artifact: { effect: "reads", reach: null, ...noPlans },
  upsert_plan_artifact: { effect: "reads", reach: null, ...noPlans },
  patch_plan_artifact: { effect: "reads", reach: null, ...noPlans },
  undo_plan_update: { effect: "reads", reach: null, ...noPlans },
  redo_plan_update: { effect: "reads", reach: null, ...noPlans },
  merge_plan_artifacts: { effect: "reads", reach: null, ...noPlans },
  compile_three_plans: { effect: "reads", reach: null, ...noPlans },
  surgical_api_review: { effect: "reads", reach: "services", waitsFor: "reviews by a second model aren't part of the studio so far" },
  consult_web_ai: {
    effect: "reads", reach: "services", isLong: true, waitsFor: "the studio can't ask other AI chats so far",
    instead: "Answer from what you know, or search the web.",
  },
} as const satisfies ToolGroup;
