/*
 * Renders a plan as two Markdown documents and writes the instructions by which a model carries
 * the test out. The plan document lists what is to be done; the report adds the counts of
 * scoreE2eQaPlan and one table row for each case. tagLeftBehind goes the other way and reads a
 * finished report as text, so the wording of the report's verdict, tag and cleanup lines is also a
 * format that its patterns rely on. Nothing here changes the plan.
 */
import type { E2eQaPlan, E2eQaTestCase } from "./e2e-plan.ts";
import { scoreE2eQaPlan } from "./e2e-results.ts";

/**
 * The type demands a mark for each status, so a new status won't compile until it has one here.
 */
const marks: Record<E2eQaTestCase["status"], string> = {
  passed: "✅ PASS", failed: "❌ FAIL", blocked: "⚠️ BLOCKED", skipped: "⏭️ SKIP", pending: "⏳ PENDING",
};

/** QA_TEST_PLAN.md. */
export function renderQaTestPlanMarkdown(plan: E2eQaPlan): string {
  // The tag is printed here and again at each case that writes, so that whoever follows a single
  // case knows how to name its records.
  const { syntheticTag: tag, targetMilestoneTitle } = plan;
  return [
    `# 🧪 Vyra Bot Full Functional E2E QA Test Plan — ${plan.projectName}`,
    "",
    `- **Run ID:** \`${plan.runId}\``,
    `- **Synthetic Test Data Namespace:** \`[${tag}]\` *(auto-cleaned after verification)*`,
    `- **Target Test Server (Localhost-Locked):** \`${plan.testServerUrl}\``,
    `- **Live Production Write Protection:** Hard-blocked on \`${plan.liveServerUrl || "production"}\``,
    `- **Scope:** \`${plan.scope}\`${targetMilestoneTitle ? ` (${targetMilestoneTitle})` : ""}`,
    `- **Synthesized From SSOT Plans:** ${plan.sourcePlansUsed.map((name) => `\`${name}\``).join(", ")}`,
    `- **Generated At:** ${plan.createdAt}`,
    "",
    "## Test Cases",
    "",
    ...plan.testCases.flatMap((testCase) => [
      `### ${testCase.id} — ${testCase.module}: ${testCase.title}`,
      "",
      `- **Route:** \`${testCase.route}\` | **Type:** \`${testCase.kind}\` | **Source Plan:** \`${testCase.sourcePlanRef}\``,
      `- **Mutates Test DB:** ${testCase.requiresMutation ? `Yes (\`[${tag}]\`, Cleanup Required)` : "No (Read/Navigation/Validation)"}`,
      ...(testCase.syntheticPayload ? [`- **Synthetic Test Payload:** \`${JSON.stringify(testCase.syntheticPayload)}\``] : []),
      "- **Execution Steps:**",
      ...testCase.steps.map((step, index) => `  ${index + 1}. ${step}`),
      `- **Expected Outcome:** ${testCase.expectedOutcome}`,
      "",
    ]),
  ].join("\n");
}

/** QA_EXECUTION_REPORT.md. */
export function renderQaExecutionReportMarkdown(plan: E2eQaPlan): string {
  // The counts are taken anew from the cases at each call, so the report fits the plan as it is at
  // that moment.
  const { passed, failed, blocked, skipped, pending, total, orphanedCleanupCases: orphans, allPassed } = scoreE2eQaPlan(plan);
  // The first condition that holds wins, so a failure hides blocked and pending cases. With 5
  // passed, 2 skipped and none pending, allPassed is false because 5 isn't 7, and the verdict
  // reads "2 SKIPPED, 5 PASSED".
  const verdict = (allPassed && "✅ ALL E2E WORKFLOWS PASSED")
    || (failed > 0 && `❌ ${failed} FAILURE(S) DETECTED`)
    || (blocked > 0 && `⚠️ ${blocked} BLOCKED`)
    // Nothing more comes, so it isn't in progress.
    || (pending === 0 && skipped > 0 && `⏭️ ${skipped} SKIPPED, ${passed} PASSED`)
    || `⏳ IN PROGRESS (${pending} pending)`;
  // Findings may run over several lines, such as the output of a build. Their further lines are
  // indented by two spaces to stay within their list item.
  return [
    `# 📊 Vyra Bot Full Functional E2E QA Execution Report — ${plan.projectName}`,
    "",
    `- **Overall Verdict:** **${verdict}**`,
    `- **Run ID:** \`${plan.runId}\` | **Synthetic Tag:** \`[${plan.syntheticTag}]\``,
    `- **Test Server:** \`${plan.testServerUrl}\``,
    `- **Scorecard:** **${passed}** Passed | **${failed}** Failed | **${blocked}** Blocked | **${skipped}** Skipped | **${pending}** Pending (Total: ${total})`,
    `- **Synthetic Data Cleanup Integrity:** ${orphans.length === 0 ? "✅ Clean (Zero unverified synthetic test records)" : `⚠️ Unverified cleanup on: ${orphans.join(", ")}`}`,
    `- **Updated At:** ${plan.updatedAt}`,
    "",
    "## Per-Test-Case Verification Matrix",
    "",
    "| ID | Module | Route | Status | UI Click/Form | API 2xx | DB Reload Persisted | Cleanup | Console / HTTP Err |",
    "| :--- | :--- | :--- | :--- | :---: | :---: | :---: | :---: | :---: |",
    ...plan.testCases.map(describeRow),
    "",
    "## Detailed Findings",
    "",
    ...plan.testCases.flatMap(({ id, module, status, findings, reproductionSteps = [] }) => [
      `- **${id} (${module} — ${status.toUpperCase()}):** ${findings?.replace(/\n/g, "\n  ") || (status === "pending" ? "Not executed yet." : "Nothing noted.")}`,
      ...(reproductionSteps.length > 0 ? [`  - Repro: ${reproductionSteps.join(" -> ")}`] : []),
    ]),
    "",
  ].join("\n");
}

/** The tag of records that a test may have left in the app, by its report; "" for none. */
export function tagLeftBehind(executionReport: string): string {
  // Matches the report's cleanup line and its verdict, emoji and asterisks included. A change to
  // either text in renderQaExecutionReportMarkdown has to be made here too, or records left in the
  // app go unnoticed.
  const isUnclean = /\*\* ⚠️ Unverified cleanup on: |\*\*⏳ IN PROGRESS /.test(executionReport);
  // Takes just tags of the form that buildE2eQaPlan makes, such as "VYRA-QA-run-1a2b", with up to
  // 60 characters after the prefix. A report without such a tag gives "".
  return (isUnclean && /\*\*Synthetic Tag:\*\* `\[(VYRA-QA-[\w-]{1,60})\]`/.exec(executionReport)?.[1]) || "";
}

function describeRow({ id, module, route, status, requiresCleanup, assertions, isSeenByStudio }: E2eQaTestCase): string {
  // The studio notes what works, and looks at nothing else.
  const mark = (flag: boolean | undefined) => (flag === undefined || (isSeenByStudio && !flag) ? "—" : flag ? "✅" : "❌");
  // Nine cells, in the order of the header in renderQaExecutionReportMarkdown. Before a result is
  // recorded there are no assertions, so the proofs show "—". Afterwards a proof that a tester
  // didn't give is stored as false and shows "❌".
  const cells = [
    id, module, `\`${route}\``, marks[status],
    mark(assertions?.uiInteractionOk), mark(assertions?.network2xxOk), mark(assertions?.postReloadDbPersisted),
    requiresCleanup ? mark(assertions?.cleanupVerified) : "N/A",
    assertions ? `${assertions.consoleErrorCount} / ${assertions.httpFailureCount}` : "—",
  ];
  return `| ${cells.join(" | ")} |`;
}

/** Tells the model how a functional test goes. */
export function buildE2eQaProtocolPrompt({ testServerUrl, targetRoutes = [], milestoneTitle, scope, signalId }: {
  testServerUrl: string;
  targetRoutes?: readonly string[] | undefined;
  milestoneTitle?: string | undefined;
  scope: E2eQaPlan["scope"];
  signalId?: string | undefined;
}): string {
  // Serializing the action keeps quotes in titles and addresses from breaking the JSON that the
  // model is to copy.
  const call = (action: Record<string, unknown>) => `<vyra_action>${JSON.stringify(action)}</vyra_action>`;
  // A missing or empty title and an empty list of routes are left out, so the model doesn't send
  // empty values along.
  const generate = call({
    tool: "generate_qa_test_plan", scope,
    ...(milestoneTitle && { targetMilestone: milestoneTitle }),
    ...(targetRoutes.length > 0 && { targetRoutes }),
  });
  // An example to be filled in: "passed|failed|blocked" lists the choices. The four flags are the
  // proofs that findDoubts looks for, so a model that leaves one out may see its pass recorded as
  // a failure.
  const record = call({
    tool: "record_qa_test_result", testCaseId: "TC-01", status: "passed|failed|blocked",
    uiInteractionOk: true, network2xxOk: true, postReloadDbPersisted: true, cleanupVerified: true,
    findings: "Concrete evidence of what clicked, saved, reloaded, and cleaned up",
  });
  // Lines without a value are false, undefined or empty here, and the filter removes them. The
  // numbered steps are always present, so their numbers stay without gaps.
  return [
    "[🧪 FULL FUNCTIONAL E2E QA PROTOCOL — MODE 2 (INTERACTIVE UI + DB PERSISTENCE + CLEANUP)]",
    `Target Local Test Server: ${testServerUrl}`,
    targetRoutes.length > 0 && `Target Milestone Routes: ${targetRoutes.join(", ")}`,
    milestoneTitle && `Active Milestone: ${milestoneTitle}`,
    "EXECUTION STEPS (DO NOT STOP AT READ-ONLY PAGE LOADS):",
    `1. Call ${generate} to read MASTER_PLAN.md, Architectural Plan, and Truth Plan and write QA_TEST_PLAN.md with a unique [VYRA-QA-<runId>] synthetic tag.`,
    `2. Stay STRICTLY on ${testServerUrl} (NEVER write synthetic test data to live production). If redirected to /login, call ${call({ tool: "login", url: `${testServerUrl}/login` })} immediately.`,
    "3. Execute EVERY test case (TC-01..TC-N) interactively in the docked browser: click buttons, fill forms with the [VYRA-QA-<runId>] synthetic payload, submit, verify HTTP 2xx responses, HARD-RELOAD the page to prove real database persistence, test negative validation where specified, and DELETE/CLEAN UP all [VYRA-QA-<runId>] synthetic records afterward.",
    `4. Immediately after EACH test case, call ${record}. If a test fails, also call send_bug_report with exact repro steps.`,
    `5. Once all test cases finish, call ${call({ tool: "finalize_qa_execution_report", ...(signalId && { bugId: signalId }) })} to save QA_EXECUTION_REPORT.md and deliver the honest full findings report.`,
  ].filter(Boolean).join("\n");
}
