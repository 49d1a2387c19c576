import type { ToolGroup } from "./tool-facts.ts";

const noReports = { waitsFor: "the studio keeps no test reports so far", instead: "Tell the results in your reply." } as const;

/** Tests of what a coding program has built. */
export const directorToolFacts = {
  send_bug_report: { effect: "changes", reach: "code", ...noReports },
  mark_bug_verified: { effect: "changes", reach: "code", ...noReports },
  generate_qa_test_plan: { effect: "changes", reach: "notes", isNamedByToolOnly: true, ...noReports },
  record_qa_test_result: { effect: "changes", reach: "notes", isNamedByToolOnly: true, ...noReports },
  finalize_qa_execution_report: { effect: "changes", reach: "notes", isNamedByToolOnly: true, ...noReports },
} as const satisfies ToolGroup;
