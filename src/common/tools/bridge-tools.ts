import type { ToolGroup } from "./tool-facts.ts";

const noBridge = {
  waitsFor: "the bridge to outside coding programs isn't part of the studio so far",
  instead: 'The project\'s own plans open with "read_project_file".',
} as const;

/** Talk with outside coding programs. */
export const bridgeToolFacts = {
  direct_zerudoravoz: { effect: "changes", reach: "code", isLong: true, ...noBridge },
  coding_agent_direct_task: { effect: "changes", reach: "code", isLong: true, ...noBridge },
  ask_zerudoravoz: { effect: "reads", reach: null, isNamedByToolOnly: true, ...noBridge },
  ask_zerudoravoz_project: { effect: "reads", reach: null, ...noBridge },
  read_project_plan: { effect: "reads", reach: null, files: "reads", isNamedByToolOnly: true, ...noBridge },
  start_app_tunnel: { effect: "changes", reach: "computer", ...noBridge },
} as const satisfies ToolGroup;
