import { detectInjectionSignals } from "#common/guards/injection-signals.ts";
import type { LearningTelemetry } from "#common/operations/xray-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keepAndSharePlaybook } from "../hive/hive-publish.ts";
import { computePlaybookHash, normalizeSitePlaybook } from "../playbooks/playbook-normalizer.ts";
import { isNoiseStep, isSameWay, isWholeWay, stepSignature } from "../playbooks/playbook-steps.ts";
import { listStoredPlaybooks, upsertSitePlaybook } from "../playbooks/playbook-store.ts";
import type { NetworkSuccessAssertion, PlaybookStep, SitePlaybook } from "../playbooks/playbook-types.ts";
import { isAuthOrChallengeWall } from "../sites/auth-wall.ts";
import { anonymizeLearnedText } from "../sites/learned-text.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { countCleanRun } from "./learning/clean-runs.ts";
import { refineIntentTitleLocally } from "./learning/intent-title.ts";
import { generateSkillMarkdown } from "./learning/skill-markdown.ts";
import { enrichStepWithAxAnchors } from "./learning/step-anchors.ts";
import { saveSkillPack } from "./skill-packs.ts";

interface SiteLearningRun {
  rawUrl: string;
  pageTitle: string;
  intentCategory?: string;
  intentSummary: string;
  executedSteps: readonly PlaybookStep[];
  confirmationSignal: string;
  observedUrlAfter?: string;
  /** Else the page is asked. */
  telemetryOverride?: Pick<LearningTelemetry, "pageUrl"> & Partial<LearningTelemetry>;
  /** Of the page that the run has ended on. */
  webContentsId?: number;
  useP2LlmRefinement?: boolean;
}

interface SiteLearningResult {
  ok: boolean;
  stage: "blocked_wall_or_local" | "staged_canary_run_1" | "promoted_verified_hive";
  consecutiveCleanRuns: number;
  reason?: string;
  macro?: SitePlaybook;
  skillPackId?: string;
  publishedRemote?: boolean;
}

const nearAddress = /^https?:\/\/(?:localhost|127\.0\.0\.1|0\.0\.0\.0|192\.168\.\d+\.\d+|10\.\d+\.\d+\.\d+|100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7])\.\d+\.\d+)(?![\w.-])/i;
const mostAnswers = 6;
const elementDeeds = new Set(["click", "type", "select"]);

/** The second clean run of a workflow makes it a skill. */
export async function recordSiteLearningRun(run: SiteLearningRun): Promise<SiteLearningResult> {
  const rawUrl = run.rawUrl.trim();
  if (!rawUrl || rawUrl === "about:blank" || nearAddress.test(rawUrl)) return refuse("Private/local or blank URL excluded from shared site-learning.");
  if (isAuthOrChallengeWall({ url: rawUrl, pageTitle: run.pageTitle, summaryOrDomSnippet: run.intentSummary })) {
    return refuse("Auth/2FA/CAPTCHA/challenge wall excluded from site-learning.");
  }
  const executed = run.executedSteps.filter((step) => !isNoiseStep(step));
  if (executed.length === 0) return refuse("No executable steps provided.");
  if (!isWholeWay(run.executedSteps)) return refuse("A step of the way can't be told to anybody.");
  const { domain, urlPathPattern, routeFamilyPattern, isLocalhostOrigin } = parseSiteUrl(rawUrl);
  if (!domain || domain === "unknown") return refuse("Unparseable domain.");

  const { axAnchors = [], network2xxPatterns = [] } = await telemetryOf(run, domain);
  const intentCategory = categoryOf(run.intentCategory);
  const known = findWorking(computePlaybookHash(domain, urlPathPattern, intentCategory));
  const way = known ? betterWay(known.stepsJson, executed) : executed;
  const steps = way.map((step) => (elementDeeds.has(step.action) ? enrichStepWithAxAnchors(step, axAnchors) : step));
  const rawSummary = run.intentSummary || intentCategory;
  const intentSummary = run.useP2LlmRefinement
    ? await refineIntentTitleLocally({ domain, urlPathPattern, rawSummary })
    : anonymizeLearnedText(rawSummary);

  const consecutiveCleanRuns = countCleanRun({ domain, urlPathPattern, intentCategory });
  const answers = completionsOf(network2xxPatterns);
  const playbook = normalizeSitePlaybook({
    ...known, domain, urlPathPattern, routeFamilyPattern, intentCategory, intentSummary, stepsJson: steps,
    localOnly: known?.localOnly || isLocalhostOrigin,
    verificationAssertion: {
      expectedUrlContains: domain,
      expectedSelectorPresent: steps[0]?.testIdSelector,
      confirmationSignals: [run.confirmationSignal],
      ...(answers.length > 0 && { network2xxAssertions: answers }),
    },
    confirmationSignal: run.confirmationSignal, successCount: consecutiveCleanRuns, failCount: 0, status: "candidate",
  });
  if (consecutiveCleanRuns === 1) {
    return { ok: true, stage: "staged_canary_run_1", consecutiveCleanRuns, macro: known ?? upsertSitePlaybook(playbook) };
  }

  const successCount = Math.max(consecutiveCleanRuns, known?.successCount ?? 0);
  const macro = upsertSitePlaybook({ ...playbook, status: "verified", successCount });
  const markdown = generateSkillMarkdown({ ...macro, steps: macro.stepsJson, network2xxPatterns: answers });
  // Names of buttons come from the page, and a skill is read as the studio's own words.
  const saved = markdown && detectInjectionSignals(markdown).length === 0 ? saveSkillPack(markdown) : null;
  const outcome = await keepAndSharePlaybook(macro, {
    verifiedAt: new Date().toISOString(), httpStatus: answers[0]?.statusCode ?? 200, domProgressed: true, confirmationSignal: run.confirmationSignal,
    observedUrlAfter: run.observedUrlAfter && anonymizeLearnedText(run.observedUrlAfter),
    observedSelectorMatched: macro.stepsJson[0]?.testIdSelector ?? macro.stepsJson[0]?.cssSelector,
  });
  return {
    ok: true, stage: "promoted_verified_hive", consecutiveCleanRuns, macro, ...(saved?.ok && { skillPackId: saved.skill.id }),
    publishedRemote: outcome === "shared",
  };
}

function refuse(reason: string): SiteLearningResult {
  return { ok: false, stage: "blocked_wall_or_local", consecutiveCleanRuns: 0, reason };
}

function findWorking(hash: string): SitePlaybook | undefined {
  return listStoredPlaybooks().find(({ playbookHash, status, failCount }) => playbookHash === hash && status === "verified" && failCount < 2);
}

/** What has worked stays, unless the task was done from the same beginning with no more steps: then a page has changed. */
function betterWay(known: readonly PlaybookStep[], executed: readonly PlaybookStep[]): readonly PlaybookStep[] {
  const [deeds, done] = [known, executed].map((steps) => steps.filter(({ action }) => action !== "navigate")) as [PlaybookStep[], PlaybookStep[]];
  const [first, begun] = [deeds, done].map(([step]) => step && stepSignature(step));
  if (isSameWay(executed, known) || first !== begun || done.length > deeds.length) return known;
  return [...known.slice(0, known.findIndex((step) => step === deeds[0])), ...done];
}

/** Nothing where the page can't be asked, or has given way to another site's. */
async function telemetryOf({ telemetryOverride, webContentsId }: SiteLearningRun, domain: string): Promise<Partial<LearningTelemetry>> {
  if (telemetryOverride) return telemetryOverride;
  const capture = getShellBridge()?.xrayCaptureSiteLearningTelemetry;
  const captured = await capture?.({ maxAxNodes: 50, captureWindowMs: 0, ...(webContentsId !== undefined && { webContentsId }) }).catch(() => null);
  return captured?.ok && parseSiteUrl(captured.pageUrl).domain === domain ? captured : {};
}

function categoryOf(given = "site_workflow"): string {
  return anonymizeLearnedText(given).toLowerCase().replace(/[^a-z\d_]+/g, "_").replace(/^_|_$/g, "") || "site_workflow";
}

function completionsOf(patterns: LearningTelemetry["network2xxPatterns"]): NetworkSuccessAssertion[] {
  return patterns
    .filter(({ statusCode }) => statusCode >= 200 && statusCode <= 299)
    .slice(0, mostAnswers)
    .map(({ method, pathPattern, statusCode }) => ({ method: method.toUpperCase() || "GET", pathPattern, statusCode }));
}
