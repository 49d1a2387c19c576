import type { ToolGroup } from "./tool-facts.ts";

const noBridge = {
  waitsFor: "the bridge to outside coding programs isn't part of the studio so far",
  instead: 'The project\'s own plans open with "read_project_file".',
} as const;
const noReports = { waitsFor: "the studio keeps no test reports so far", instead: "Tell the results in your reply." } as const;

/** Work that an outside coding program does, and its tests. */
export const directorToolFacts = {
  direct_zerudoravoz: { effect: "changes", reach: "code", isLong: true, ...noBridge },
  coding_agent_direct_task: { effect: "changes", reach: "code", isLong: true, ...noBridge },
  ask_zerudoravoz: { effect: "reads", reach: null, isNamedByToolOnly: true, ...noBridge },
  ask_zerudoravoz_project: { effect: "reads", reach: null, ...noBridge },
  read_project_plan: { effect: "reads", reach: null, files: "reads", isNamedByToolOnly: true, ...noBridge },
  send_bug_report: { effect: "changes", reach: "code", ...noBridge },
  mark_bug_verified: { effect: "changes", reach: "code", ...noBridge },
  start_app_tunnel: { effect: "changes", reach: "computer", ...noBridge },
  generate_qa_test_plan: { effect: "changes", reach: "notes", isNamedByToolOnly: true, ...noReports },
  record_qa_test_result: { effect: "changes", reach: "notes", isNamedByToolOnly: true, ...noReports },
  finalize_qa_execution_report: { effect: "changes", reach: "notes", isNamedByToolOnly: true, ...noReports },
} as const satisfies ToolGroup;
