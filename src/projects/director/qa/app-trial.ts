/*
 * Writes what the studio found in a copy of the app, and how its build went, into the plan as
 * recorded cases. takeTrial changes the plan in place: it settles or drops the cases that the
 * trial covers, then appends cases for faults, for untried parts and for the build. addCase puts a
 * pending case into the plan, and record then finds it there by its id. Ids follow from positions
 * in the list, so dropping, renumbering and adding must keep this order.
 */
import { escapeOutsideText } from "#common/guards/escape-outside-text.ts";
import type { AppFault, AppTrial, BuildResult } from "#common/operations/tester-operations.ts";
import { counted } from "#common/text/counted.ts";
import { idOfCase, opensWithoutError, type E2eQaPlan, type E2eQaTestCase } from "./e2e-plan.ts";
import { recordE2eTestResult } from "./e2e-results.ts";
import { canonicalizeQaRoute, pathIn } from "./qa-routes.ts";

/**
 * findDoubts asks for both of these before it lets a pass stand, so without them the studio's own
 * passes would be recorded as failed.
 */
const seenWorking = { uiInteractionOk: true, network2xxOk: true };
const mostSteps = 40;
const longestOutput = 800;

/**
 * Takes over what the studio has found in a copy of the app. Whatever it couldn't try becomes a case that is still open. Gives the
 * faults of pages that the plan isn't about: a milestone isn't unfinished because of those.
 */
export function takeTrial(plan: E2eQaPlan, found: AppTrial | null, build: BuildResult | null): AppFault[] {
  // Collected before cases are dropped or added, so the return value still judges faults by the
  // plan as it came in.
  const tested = new Set(plan.testCases.map(({ route }) => pathIn(canonicalizeQaRoute(route))));
  const isMeant = ({ page }: { page: string }) => plan.scope === "full_suite" || tested.has(pathIn(canonicalizeQaRoute(page)));
  // Names and errors are the app's own words.
  const faults = (found?.faults ?? []).map(({ page, title, steps }) => ({ page: escapeOutsideText(page), title: escapeOutsideText(title), steps: steps.map(escapeOutsideText) }));
  // With "full_suite" each fault is meant, so the function returns an empty list.
  const trial = found && { ...found, faults: faults.filter(isMeant), untried: found.untried.filter(isMeant) };
  if (trial) {
    const routesOf = (parts: readonly { page: string }[]) => new Set(parts.map(({ page }) => canonicalizeQaRoute(page)));
    const [opened, broken, untried] = [new Set(trial.pages.map(canonicalizeQaRoute)), routesOf(trial.faults), routesOf(trial.untried)];
    const routesIn = ({ route, steps }: E2eQaTestCase) => [route, ...steps.flatMap((step) => /^Open (\/\S*)$/.exec(step)?.[1] ?? [])].map(canonicalizeQaRoute);
    // Goes by the exact sentence: a case that quotes a plan's promise stays open, since opening
    // the page doesn't prove that promise. "Other pages" names its routes in its steps, and one
    // that wasn't opened keeps the whole case open.
    const isTried = (testCase: E2eQaTestCase) =>
      testCase.expectedOutcome === opensWithoutError && routesIn(testCase).every((route) => opened.has(route) && !untried.has(route));
    // Each fault becomes a case of its own, which says more.
    plan.testCases = plan.testCases.filter((testCase) => !(isTried(testCase) && routesIn(testCase).some((route) => broken.has(route))));
    // addCase numbers by the length of the list. If TC-02 of five cases is dropped, the next id is
    // TC-05, which the old last case would still carry, and record would write into that one.
    plan.testCases.forEach((testCase, index) => void (testCase.id = idOfCase(index)));
    for (const testCase of plan.testCases.filter(isTried)) record(plan, testCase, "passed", "The studio has opened it and used all that is there.");
    for (const { page, title, steps } of trial.faults) {
      record(plan, addCase(plan, { route: page, title, steps, module: "Found by the studio", expectedOutcome: "It works." }), "failed", title, steps);
    }
    if (trial.untried.length > 0) {
      // With 43 untried parts the case gets 40 steps and "Try 3 more of the same kind". It is
      // never recorded here, so it stays pending.
      const steps = trial.untried.map(({ page, part, reason }) => escapeOutsideText(`Try ${part} at ${page} (${reason})`));
      const more = steps.length > mostSteps ? [`Try ${steps.length - mostSteps} more of the same kind`] : [];
      addCase(plan, {
        route: trial.untried[0]?.page ?? "/", title: "What the studio couldn't try by itself", module: "Not tried yet", steps: [...steps.slice(0, mostSteps), ...more],
        expectedOutcome: "Each works. What sends mail, pays or can't be taken back is left out and recorded as skipped.",
      });
    }
  }
  // Independent of the trial: a build is recorded even where nothing was found in the app.
  if (build && build.result !== "none") takeBuild(plan, build, build.result);
  return faults.filter((fault) => !isMeant(fault));
}

function takeBuild(plan: E2eQaPlan, build: BuildResult, result: Exclude<BuildResult["result"], "none">): void {
  const built = addCase(plan, { route: "/", title: result === "failed" ? '"npm run build" fails' : "The project can be built", module: "Build", steps: ['Run "npm run build"'], expectedOutcome: "The build ends without an error." });
  // Keeps the end of the output, at most 800 characters before escaping.
  const output = escapeOutsideText(build.output.slice(-longestOutput));
  const results = {
    built: ["passed", `It took ${counted(build.seconds, "second")}.`],
    failed: ["failed", output],
    unsure: ["blocked", `It fails where it can't reach the project's data: ${output}`],
    unfinished: ["blocked", `It hadn't ended after ${counted(build.seconds, "second")}.`],
  } as const;
  const [status, findings] = results[result];
  record(plan, built, status, findings, status === "failed" ? built.steps : []);
}

/**
 * The id is right only while the ids in the plan have no gaps. As no cleanup is required,
 * recording a result counts the cleanup as done.
 */
function addCase(plan: E2eQaPlan, about: Pick<E2eQaTestCase, "route" | "title" | "steps" | "module" | "expectedOutcome">): E2eQaTestCase {
  const testCase: E2eQaTestCase = {
    id: idOfCase(plan.testCases.length), kind: "trial", sourcePlanRef: "The app itself", requiresMutation: false, requiresCleanup: false, status: "pending", ...about,
  };
  plan.testCases.push(testCase);
  return testCase;
}

function record(plan: E2eQaPlan, testCase: E2eQaTestCase, status: E2eQaTestCase["status"], findings: string, reproductionSteps: readonly string[] = []): void {
  const assertions = status === "passed" ? seenWorking : {};
  recordE2eTestResult(plan, { testCaseId: testCase.id, status, assertions, findings, reproductionSteps });
  // Set after the result is in. From then on findDoubts refuses a later pass for a case that the
  // studio saw fail.
  testCase.isSeenByStudio = true;
}
