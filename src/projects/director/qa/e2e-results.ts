/*
 * Decides where tests may write, takes their results into the plan and counts them.
 * guardE2eQaMutationTarget stands by itself and answers before a test writes anything.
 * recordE2eTestResult finds the case, fills in what the tester left unsaid and lets findDoubts
 * check a claimed pass, then changes the case in place. scoreE2eQaPlan works on those stored
 * assertions, so what was filled in there also decides which cases are listed for missing cleanup.
 */
import type { SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { classifyServerEnvironment, resolveProjectServerTargets, type ServerEnvironment } from "../release/server-targets.ts";
import type { E2eQaPlan, E2eQaTestCase, E2eTestAssertions } from "./e2e-plan.ts";

interface E2eMutationGuardDecision {
  allowed: boolean;
  environment: ServerEnvironment;
  reason: string;
}

interface E2eTestResult {
  testCaseId: string;
  status: E2eQaTestCase["status"];
  /**
   * Any of them may be missing or undefined; recordE2eTestResult treats both alike.
   */
  assertions: { [Name in keyof E2eTestAssertions]?: E2eTestAssertions[Name] | undefined };
  findings?: string;
  reproductionSteps?: readonly string[];
}

interface E2eTestResultOutcome {
  /**
   * The object in the plan itself, not a copy; null if no case has the id.
   */
  updatedCase: E2eQaTestCase | null;
  /** It was called passed without proof. */
  downgradedToFailed: boolean;
  /**
   * Also tells of an unknown id, in which case downgradedToFailed stays false.
   */
  downgradeReasons: string[];
}

interface E2eQaScorecard extends Record<E2eQaTestCase["status"], number> {
  total: number;
  /** Cases whose test records may still be there, as "TC-01 (Clients)". */
  orphanedCleanupCases: string[];
  /**
   * False for a plan without cases, and also if a single case was skipped.
   */
  allPassed: boolean;
}

const storageKinds = new Set(["crud_workflow", "workflow_chain", "db_persistence_reload"]);

/** Tests write on this computer alone. */
export function guardE2eQaMutationTarget({ targetUrl, projectInfo, allowStagingNonLocalhost = false, syntheticTag = "" }: {
  targetUrl: string;
  projectInfo: SyncedProjectInfo | null;
  allowStagingNonLocalhost?: boolean;
  syntheticTag?: string;
}): E2eMutationGuardDecision {
  const target = targetUrl.trim();
  const tag = syntheticTag.trim();
  // Comes before the address is classified, so a blank one is answered without looking at the
  // project's servers.
  if (!target) return { allowed: false, environment: "external", reason: "Missing targetUrl — cannot authorize interactive E2E mutation run." };
  const targets = resolveProjectServerTargets(projectInfo);
  const environment = classifyServerEnvironment(target, targets);
  const block = (words: string) => ({ allowed: false, environment, reason: `BLOCKED: ${words}` });
  // Checked before the exception for staging, so allowStagingNonLocalhost can't open the live
  // server to writing.
  if (environment === "live_server") {
    return block(`Full Functional E2E write/mutation testing is hard-forbidden on Live Production (${target}). Switch to Test Server (${targets.testServerUrl}) or use read-only Smoke Guard on live.`);
  }
  if (!isLocalServerUrl(target) && !allowStagingNonLocalhost) {
    return block(`Interactive E2E synthetic data creation is restricted to localhost / 127.0.0.1 test servers (refused non-local host: ${target}).`);
  }
  // A missing tag is let through, but one that is given must fit: "VYRA-QA-run-1a2b" does,
  // "VYRA-QA-run_1" doesn't.
  if (tag && !/^VYRA-QA-[a-z0-9-]+$/i.test(tag)) {
    return block(`Invalid synthetic QA data tag "${tag}". Must match VYRA-QA-<runId> so cleanup can deterministically remove test data.`);
  }
  return {
    allowed: true,
    environment: "test_server",
    reason: `Authorized interactive E2E testing on isolated local test server (${target}) with synthetic namespace [${tag || "VYRA-QA"}].`,
  };
}

/** Takes the result over into the plan. A pass needs proof. */
export function recordE2eTestResult(plan: E2eQaPlan, { testCaseId, status, findings = "", reproductionSteps = [], ...result }: E2eTestResult): E2eTestResultOutcome {
  const wanted = testCaseId.trim().toLowerCase();
  // "TC-1", "1" and "TC-01 (Clients)" are TC-01.
  const number = Number(/\d+/.exec(wanted)?.[0]);
  // An exact id wins over a number. Text without digits gives NaN, which equals nothing, so it
  // finds no case.
  const testCase = plan.testCases.find(({ id }) => id.toLowerCase() === wanted) ?? plan.testCases.find(({ id }) => Number(id.replace(/\D/g, "")) === number);
  if (!testCase) return { updatedCase: null, downgradedToFailed: false, downgradeReasons: ["Unknown testCaseId"] };
  const { negativeGuardOk, cleanupVerified, ...given } = result.assertions;
  // What wasn't said counts as unproven, but a missing cleanupVerified becomes true where the case
  // needs no cleanup. Negative counts become 0.
  const assertions: E2eTestAssertions = {
    uiInteractionOk: given.uiInteractionOk === true,
    network2xxOk: given.network2xxOk === true,
    postReloadDbPersisted: given.postReloadDbPersisted === true,
    cleanupVerified: cleanupVerified ?? !testCase.requiresCleanup,
    ...(negativeGuardOk !== undefined && { negativeGuardOk }),
    consoleErrorCount: Math.max(0, given.consoleErrorCount ?? 0),
    httpFailureCount: Math.max(0, given.httpFailureCount ?? 0),
  };
  // Must run before the case is overwritten, as findDoubts reads its earlier status. A
  // "crud_workflow" passed with just the click and the 2xx answer gets two reasons, reload and
  // cleanup, and is stored as failed. Other statuses are taken as given.
  const downgradeReasons = status === "passed" ? findDoubts(plan, testCase, assertions) : [];
  const doubts = downgradeReasons.length > 0 ? `Auto-downgraded to FAILED: ${downgradeReasons.join("; ")}.` : "";
  const checkedAt = new Date().toISOString();
  Object.assign(testCase, {
    status: doubts ? "failed" : status,
    assertions,
    findings: [findings.trim(), doubts].filter(Boolean).join(" "),
    checkedAt,
    ...(reproductionSteps.length > 0 && { reproductionSteps: [...reproductionSteps] }),
  } satisfies Partial<E2eQaTestCase>);
  plan.updatedAt = checkedAt;
  return { updatedCase: testCase, downgradedToFailed: doubts !== "", downgradeReasons };
}

function findDoubts({ syntheticTag }: E2eQaPlan, { kind, requiresCleanup, status, isSeenByStudio }: E2eQaTestCase, assertions: E2eTestAssertions): string[] {
  const { uiInteractionOk, network2xxOk, postReloadDbPersisted, cleanupVerified, negativeGuardOk, consoleErrorCount, httpFailureCount } = assertions;
  // There, the server's refusal is what proves that the app works.
  const isRefusalProven = kind === "negative_validation" && negativeGuardOk === true;
  // Conditions that don't apply leave false or undefined in the list, and the filter keeps just
  // the sentences. A proven refusal replaces the 2xx answer alone; the click or form must still be
  // confirmed.
  return [
    isSeenByStudio && status === "failed" && "The studio has seen it fail. Once it is mended, begin a new test",
    !uiInteractionOk && "UI interactive click/form verification did not complete",
    storageKinds.has(kind) && !postReloadDbPersisted && "Post-reload database persistence was NOT verified",
    !network2xxOk && !isRefusalProven && "Backend API 2xx response was NOT verified",
    requiresCleanup && !cleanupVerified && `Synthetic [${syntheticTag}] test data cleanup was NOT verified`,
    consoleErrorCount > 0 && `${consoleErrorCount} runtime console error(s) detected`,
    httpFailureCount > 0 && `${httpFailureCount} HTTP 4xx/5xx failure(s) detected`,
  ].filter((doubt) => typeof doubt === "string");
}

export function scoreE2eQaPlan({ testCases }: E2eQaPlan): E2eQaScorecard {
  const count = (wanted: E2eQaTestCase["status"]) => testCases.filter(({ status }) => status === wanted).length;
  const total = testCases.length;
  const passed = count("passed");
  // A case that failed or was blocked can have left records too, so it counts as much as a passed
  // one. Pending and skipped cases are taken to have written nothing.
  const orphaned = testCases.filter(({ requiresCleanup, status, assertions }) =>
    requiresCleanup && status !== "pending" && status !== "skipped" && assertions?.cleanupVerified === false);
  return {
    total, passed, failed: count("failed"), blocked: count("blocked"), skipped: count("skipped"), pending: count("pending"),
    orphanedCleanupCases: orphaned.map(({ id, module }) => `${id} (${module})`),
    allPassed: total > 0 && passed === total,
  };
}
