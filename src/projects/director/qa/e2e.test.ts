// @vitest-environment happy-dom
import { expect, it } from "vitest";
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { buildE2eQaProtocolPrompt, renderQaExecutionReportMarkdown, renderQaTestPlanMarkdown } from "./e2e-documents.ts";
import { buildE2eQaPlan } from "./e2e-plan.ts";
import { guardE2eQaMutationTarget, recordE2eTestResult, scoreE2eQaPlan } from "./e2e-results.ts";

const projectInfo: SyncedProjectInfo = {
  projectName: "Tea shop", projectPath: "/tea", syncedAt: 0, routes: [], keyFiles: [], testServerUrl: "http://localhost:3000", liveServerUrl: "https://tea.example",
};
/**
 * Three pages on purpose: /clients and /quotes are described as storing something, /dashboard only
 * as showing something. The stored ones yield two cases each and the shown one a single case,
 * which makes the five cases that later tests count. /dashboard and /quotes share a line, so each
 * must be judged by its own words.
 */
const masterPlanMarkdown = "- [ ] Milestone 1: Customers\n  - [ ] /clients keeps new clients\n- [ ] Milestone 2: /dashboard shows today's sales, /quotes stores quotes";
/**
 * `more` is spread last, so it replaces any default, the plan text and `projectInfo` included. Its
 * type is plain `object`, so the compiler does not notice a misspelt option here.
 */
const planFor = (more: object = {}) =>
  buildE2eQaPlan({ projectInfo, masterPlanMarkdown, architecturePlanMarkdown: "", truthPlanMarkdown: "", scope: "full_suite", ...more });
/**
 * All four assertions at once; the test on proof takes one away to see a pass turned down.
 */
const proof = { uiInteractionOk: true, network2xxOk: true, postReloadDbPersisted: true, cleanupVerified: true };

it.each([
  [{ targetUrl: "https://tea.example/x", allowStagingNonLocalhost: true }, "live_server", "hard-forbidden on Live Production"],
  [{ targetUrl: "https://staging.example" }, "external", "restricted to localhost"],
  [{ targetUrl: "https://staging.example", allowStagingNonLocalhost: true }, "test_server", "Authorized"],
  [{ targetUrl: "http://localhost:1", syntheticTag: "VYRA_QA" }, "test_server", "Invalid synthetic QA data tag"],
  [{ targetUrl: "http://localhost:1", syntheticTag: "vyra-qa-42" }, "test_server", "namespace [vyra-qa-42]"],
  [{ targetUrl: " " }, "external", "Missing targetUrl"],
])("lets tests write only where they may: %j", (request, environment, reason) => {
  // `allowed` is expected exactly where the row's reason contains "Authorized" or "namespace". A
  // new row for an allowed write needs one of these words, and a row for a refused one must avoid
  // both.
  const decision = guardE2eQaMutationTarget({ projectInfo, ...request });
  expect(decision).toEqual({ allowed: /Authorized|namespace/.test(reason), environment, reason: expect.stringContaining(reason) });
});

it("tests each page that the plans name, or those of the milestone", () => {
  // Folds each case into one string, so that a failure shows number, page and kind together.
  const kindsOf = (plan: ReturnType<typeof planFor>) => plan.testCases.map(({ id, route, kind }) => `${id} ${route} ${kind}`);
  expect(kindsOf(planFor())).toEqual([
    "TC-01 /clients crud_workflow", "TC-02 /clients negative_validation", "TC-03 /dashboard navigation",
    "TC-04 /quotes crud_workflow", "TC-05 /quotes negative_validation",
  ]);
  // Only the page nested under Milestone 1 is left, and numbering starts at TC-01 again for the
  // smaller plan.
  expect(kindsOf(planFor({ scope: "milestone", targetMilestoneTitle: "Milestone 1" }))).toEqual(["TC-01 /clients crud_workflow", "TC-02 /clients negative_validation"]);
  // The tag that a plan makes for itself has to pass the guard, or the plan's own cases could not
  // write. Cases that write must also carry it somewhere in their payload, hence the search
  // through the JSON text.
  const { syntheticTag, testCases } = planFor();
  expect(guardE2eQaMutationTarget({ projectInfo, targetUrl: "http://localhost:1", syntheticTag }).allowed).toBe(true);
  expect(testCases.filter(({ requiresMutation }) => requiresMutation).every((testCase) => JSON.stringify(testCase.syntheticPayload).includes(syntheticTag))).toBe(true);
});

it("reads plans in other languages", () => {
  // Umlauts belong to the path and to the module name made from it. "anlegen und löschen" has to
  // count as writing, while "zeigt" leaves the second page at plain navigation.
  const { testCases } = planFor({ masterPlanMarkdown: "- [ ] Phase 1: /aufträge, Aufträge anlegen und löschen\n- [ ] Phase 2: /übersicht zeigt den Umsatz" });
  expect(testCases.map(({ module, kind }) => `${module}: ${kind}`)).toEqual(["Aufträge: crud_workflow", "Aufträge: negative_validation", "Übersicht: navigation"]);
});

it("knows the app's own pages where the plan of a milestone names them", () => {
  // "/" is a known route too, but the milestone's lines don't name it, so it gets no case.
  // /clients stands under the next phase and stays out as well.
  const { testCases } = planFor({
    projectInfo: { ...projectInfo, routes: ["/", "/orders"] }, scope: "milestone", targetMilestoneTitle: "Orders",
    masterPlanMarkdown: "- [ ] Phase 1: Orders\n  - [ ] /orders saves what customers want\n- [ ] Phase 2: /clients",
  });
  expect(testCases.map(({ route, kind }) => `${route} ${kind}`)).toEqual(["/orders crud_workflow", "/orders negative_validation"]);
});

it("takes the pages from the plans where nobody has told of any, and what a line says for its page", () => {
  // File paths, the slash in "and/or" and the price "$20 /month" look like routes but must yield
  // none. /cart is first said to show something, yet "add" later in its line makes it a page that
  // writes.
  const { testCases } = planFor({ masterPlanMarkdown: "- [ ] /cart shows the basket; customers can add tea\n- [ ] Put its logo into /public/logo.png and the code into /src/cart\n- [ ] /prices and/or `/menu`, from $20 /month" });
  expect(testCases.map(({ route, kind }) => `${route} ${kind}`)).toEqual(["/cart crud_workflow", "/cart negative_validation", "/prices navigation", "/menu navigation"]);
});

// Covers bold text, table cells and full addresses; the page from the full address comes last
// although its line stands before the table. "Milestone 1" must not match "Milestone 10", and
// "phase 2" is found whatever its case, takes in its subheading and ends at the next heading of
// its own level.
it.each([
  ["- [ ] **/clients** list\n- [ ] http://localhost:3000/jobs\n| /leads |", undefined, ["/clients", "/leads", "/jobs"]],
  ["- [ ] Milestone 1: /clients\n- [ ] Milestone 10: /jobs", "Milestone 1", ["/clients"]],
  ["## Phase 1\n- [ ] /clients\n## Phase 2\n### Work\n- [ ] /jobs\n## Phase 3\n- [ ] /leads", "phase 2", ["/jobs"]],
])("finds the pages in %j", (masterPlan, targetMilestoneTitle, pages) => {
  const { testCases } = planFor({ masterPlanMarkdown: masterPlan, targetMilestoneTitle, scope: targetMilestoneTitle ? "milestone" : "full_suite" });
  // A page that writes has two cases with the same route, so the set reduces them to one while
  // keeping the order of first appearance.
  expect([...new Set(testCases.map(({ route }) => route))]).toEqual(pages);
});

it("leaves out no page of a large app", () => {
  const routes = Array.from({ length: 20 }, (_, index) => `/dashboard/${index}`);
  const { testCases } = planFor({ masterPlanMarkdown: `- [ ] ${routes.join(" ")}` });
  // Looks at the steps and not at each case's route, so pages may share a case as long as each of
  // the 20 is opened somewhere. The filter keeps the forgotten ones, which a failure then names.
  const steps = testCases.flatMap((testCase) => testCase.steps);
  expect(routes.filter((route) => !steps.includes(`Open ${route}`))).toEqual([]);
});

it("believes no pass without proof", () => {
  // Recording changes this plan in place, and the score and reports below rest on the results
  // gathered in it. The order of calls therefore matters.
  const plan = planFor();
  const { postReloadDbPersisted: _, ...unproven } = proof;
  // The id is found despite its spaces and lower case. Without proof that the data outlast a
  // reload, the pass becomes a failure and the cause is added to the findings.
  expect(recordE2eTestResult(plan, { testCaseId: " tc-01 ", status: "passed", assertions: unproven, findings: "Saved.", reproductionSteps: ["Save"] })).toMatchObject({
    downgradedToFailed: true,
    updatedCase: { status: "failed", findings: "Saved. Auto-downgraded to FAILED: Post-reload database persistence was NOT verified." },
  });
  // "TC-4 (Quotes)" has to reach TC-04. Its empty assertions leave the cleanup unproven, so the
  // score lists it as orphaned; TC-01 failed too, but its cleanup was verified.
  recordE2eTestResult(plan, { testCaseId: "TC-4 (Quotes)", status: "failed", assertions: {}, reproductionSteps: [] });
  // A page that is only looked at needs no proof of storage or cleanup.
  expect(recordE2eTestResult(plan, { testCaseId: "TC-03", status: "passed", assertions: { uiInteractionOk: true, network2xxOk: true } }).downgradedToFailed).toBe(false);
  // For a case with invalid input a refusal is the success, so a missing 2xx answer must not count
  // against it. It goes into a fresh plan, which leaves TC-02 pending in the shared one.
  const refused = { uiInteractionOk: true, network2xxOk: false, negativeGuardOk: true };
  expect(recordE2eTestResult(planFor(), { testCaseId: "TC-02", status: "passed", assertions: refused }).downgradedToFailed).toBe(false);
  expect(recordE2eTestResult(plan, { testCaseId: "TC-99", status: "passed", assertions: proof })).toMatchObject({ updatedCase: null });
  // TC-03 passed, TC-01 and TC-04 failed, TC-02 and TC-05 are pending: 1 + 2 + 2 = 5. The unknown
  // TC-99 changed nothing.
  expect(scoreE2eQaPlan(plan)).toEqual({
    total: 5, passed: 1, failed: 2, blocked: 0, skipped: 0, pending: 2, orphanedCleanupCases: ["TC-04 (Quotes)"], allPassed: false,
  });
  const report = renderQaExecutionReportMarkdown(plan);
  expect(report).toContain("**❌ 2 FAILURE(S) DETECTED**");
  expect(report).toContain("| TC-03 | Dashboard | `/dashboard` | ✅ PASS | ✅ | ✅ | ❌ | N/A | 0 / 0 |");
  expect(report).toContain("  - Repro: Save\n");
  // No cases means no failures either, but that must not read as a pass.
  expect(renderQaExecutionReportMarkdown({ ...plan, testCases: [] })).toContain("⏳ IN PROGRESS (0 pending)");
  const [first, second] = plan.testCases;
  // Copies, so the shared plan keeps its results for the last check. A skipped case has to show in
  // the headline instead of hiding behind the passed one.
  const partly = [{ ...first, status: "passed" }, { ...second, status: "skipped" }] as typeof plan.testCases;
  expect(renderQaExecutionReportMarkdown({ ...plan, testCases: partly })).toContain("**⏭️ 1 SKIPPED, 1 PASSED**");
  expect(renderQaTestPlanMarkdown(plan)).toContain("### TC-01 — Clients: A new record outlasts a reload and can be removed\n\n- **Route:** `/clients`");
});

it("asks for the steps in actions that can be read", () => {
  // The quote in the id would break the JSON of an action if it were pasted in unescaped;
  // `JSON.parse` below would then throw.
  const prompt = buildE2eQaProtocolPrompt({ testServerUrl: "http://localhost:3000", scope: "milestone", signalId: "m\"1" });
  // With no milestone title or routes given, their labels must vanish along with their lines,
  // leaving no blank ones.
  expect(prompt).not.toMatch(/Active Milestone|Milestone Routes|\n\n/);
  // The dot does not match a line break, so an action counts only if it stands on one line.
  const tools = [...prompt.matchAll(/<vyra_action>(.*?)<\/vyra_action>/g)].map(([, action = ""]) => (JSON.parse(action) as { tool: string }).tool);
  expect(tools).toEqual(["generate_qa_test_plan", "login", "record_qa_test_result", "finalize_qa_execution_report"]);
});
