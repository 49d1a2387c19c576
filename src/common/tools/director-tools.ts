import type { ToolGroup } from "./tool-facts.ts";

/**
 * Tests of what a coding program has built. Their reports are the studio's own words about the owner's own app; only a bug
 * report leads a program on to write code.
 */
export const directorToolFacts = {
  send_bug_report: {
    effect: "changes", reach: "code",
    example: { title: "The discount isn't applied", content: "20 % expected, 10 % shown", reproductionSteps: ["Open /cart", "Add a tea"], targetMilestone: "M4" },
    guide: "sends a fault of the owner's own app to the coding program that builds it", isToldOnDemand: true,
  },
  mark_bug_verified: {
    effect: "changes", reach: null, otherNames: { passed: ["verified"] }, example: { passed: true, targetMilestone: "M4", content: "what you have seen work" },
    guide: "closes a check after you have read every page that it is about; a page with an error forbids it", isToldOnDemand: true,
  },
  generate_qa_test_plan: {
    effect: "changes", reach: "plans", worksOn: "project", isLong: true, isNamedByToolOnly: true, example: { wholeApp: true },
    guide: 'tests the app on this computer: opens every page, uses each button and form, and writes what is left to QA_TEST_PLAN.md; "wholeApp": false with "targetMilestone" tests one milestone',
    inShort: "finds out whether the project's whole app works",
  },
  record_qa_test_result: {
    effect: "changes", reach: null, isNamedByToolOnly: true,
    example: { testCaseId: "TC-01", status: "passed", uiInteractionOk: true, network2xxOk: true, postReloadDbPersisted: true, cleanupVerified: true, findings: "…" },
    guide: "notes how a case went; what you have not seen yourself is false", isToldOnDemand: true,
  },
  finalize_qa_execution_report: {
    effect: "changes", reach: null, isNamedByToolOnly: true, example: {},
    guide: "ends the functional test and writes QA_EXECUTION_REPORT.md", isToldOnDemand: true,
  },
} as const satisfies ToolGroup;
