import { scrubSensitiveText } from "#common/guards/data-safety/scrub-sensitive-text.ts";
import type { PlanArtifact, PlanRevision } from "#common/plans/plan-record.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { shorten } from "#common/text/shorten.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { longestAuditContext, readProjectContext } from "../project/context-files.ts";
import { findPlanProjectFolder } from "../project/plan-project-folder.ts";
import { saveReviewFile } from "../project/review-file.ts";
import { fetchPlanArtifact } from "../store/fetch-plan.ts";
import { headOf, sectionNotesOf } from "../store/plan-revision.ts";
import { openReviewsDock } from "./records/review-reading.ts";
import { setArchitectReviewSavedFile } from "./records/review-runs.ts";
import { askInWebChat } from "./reviewer/ask-in-web-chat.ts";
import { chosenReviewer } from "./reviewer/chosen-reviewer.ts";
import { runArchitectReview } from "./run-architect-review.ts";

interface PlanAuditRequest {
  planId: string;
  companyEntityId: string;
  /** The newest when missing. */
  version?: number;
  settings?: AppSettings;
  /** "web_ai", "vyra_cloud" or a provider's id; as the settings have it when missing. */
  reviewerSource?: string;
  preferredLane?: "web_ai" | "surgical_api";
  thinkingLevel?: string;
  modelOverride?: string;
  apiKeyOverride?: string;
  baseUrlOverride?: string;
  /** The project's folder; that of the plan's project when missing. */
  cwd?: string;
  /** Asks anew for a review that stands in the store already. */
  reviewIdOverride?: string;
  signal?: AbortSignal;
}

interface PlanAuditResult {
  ok: boolean;
  reviewId?: string;
  error?: string;
}

/** What is to be reviewed, and of which plan. */
interface Subject {
  plan: PlanArtifact;
  revision: PlanRevision;
  text: string;
  question: string;
  settings: AppSettings;
}

const contextFiles = ["prisma/schema.prisma", "package.json"];

/** Has a plan reviewed, by a model over its API or by an AI chat in a docked tab. Ends with the review. */
export async function requestPlanAudit(request: PlanAuditRequest): Promise<PlanAuditResult> {
  const { planId, companyEntityId, preferredLane, settings = loadSettings() } = request;
  const plan = await fetchPlanArtifact(planId, companyEntityId);
  const revision = plan?.revisions.find(({ version }) => version === request.version) ?? headOf(plan);
  if (!plan || !revision) return { ok: false, error: "Plan blueprint not found." };

  const subject = { plan, revision, settings, text: describePlanUnderReview(plan, revision), question: questionAbout(plan, revision) };
  const source = request.reviewerSource || (preferredLane === "web_ai" ? "web_ai" : apiSourceIn(settings));
  openReviewsDock();
  return source === "web_ai" ? askWebAi(subject, request) : askApi(subject, request, source);
}

function apiSourceIn({ planReviewSource }: AppSettings): string {
  return planReviewSource && planReviewSource !== "web_ai" ? planReviewSource : "vyra_cloud";
}

export function describePlanUnderReview({ title }: PlanArtifact, revision: PlanRevision): string {
  const notes = sectionNotesOf(revision);
  return [
    `BLUEPRINT UNDER REVIEW: ${title} (Plan v${revision.version})`,
    revision.markdown,
    notes && `USER SECTION NOTES TO RESPECT:\n${notes}`,
  ].filter(Boolean).join("\n\n");
}

function questionAbout({ title }: PlanArtifact, { version }: PlanRevision): string {
  return `Audit Plan v${version} ("${title}") against the attached repository truth (prisma/schema.prisma models & enums, package.json dependencies, existing workspace module file inventory, and recent git commits) for architectural soundness, exact schema/naming alignment, already-implemented code, security/DLP gaps, and edge cases. Start line 1 with exact tag VERDICT: APPROVED, VERDICT: WARNINGS, or VERDICT: CRITICAL, followed by concise actionable adjustments.`;
}

function askWebAi({ plan, revision, text, question, settings }: Subject, { cwd, reviewIdOverride, signal }: PlanAuditRequest): Promise<PlanAuditResult> {
  return askInWebChat(settings, {
    question,
    priorContext: firstCharacters(scrubSensitiveText(text).scrubbedText, longestAuditContext),
    contextFiles,
    sessionId: plan.sessionId,
    companyEntityId: plan.companyEntityId,
    forceAttachContext: true,
    includeWorkspaceDigest: true,
    planMarkdownHint: revision.markdown,
    projectPath: cwd || (findPlanProjectFolder(revision.markdown, plan.companyEntityId, plan) ?? ""),
    planId: plan.planId,
    reviewIdOverride,
    signal,
  });
}

async function askApi(subject: Subject, request: PlanAuditRequest, providerOverride: string): Promise<PlanAuditResult> {
  const { plan, revision, text, question, settings } = subject;
  const { planId, sessionId, companyEntityId, title } = plan;
  const projectPath = request.cwd || findPlanProjectFolder(revision.markdown, companyEntityId, plan);
  const { files, commits } = await readProjectContext(projectPath, contextFiles, revision.markdown);
  // A model and a key that were chosen for one provider mustn't go to another.
  const chosen = chosenReviewer(settings);
  const reviewer = chosen.source === providerOverride ? chosen : undefined;
  const level = request.thinkingLevel || settings.planReviewThinkingLevel || "medium";
  const review = await runArchitectReview({
    mode: "plan_audit",
    settings,
    sessionId,
    companyEntityId,
    planId,
    reviewIdOverride: request.reviewIdOverride,
    titleOverride: `Plan v${revision.version} Review (${level === "medium" ? "MID" : level.toUpperCase()}) — ${shorten(title, 38)}`,
    userQuestion: `Review Plan v${revision.version}: ${title}`,
    goalSummary: title,
    dynamicPayload: commits + text,
    question,
    referenceFiles: files,
    providerOverride,
    modelOverride: request.modelOverride || reviewer?.model,
    thinkingLevelOverride: level,
    apiKeyOverride: request.apiKeyOverride || reviewer?.apiKey,
    baseUrlOverride: request.baseUrlOverride || reviewer?.baseUrl,
    explicitlyApproved: true,
    signal: request.signal,
  });
  if (!review.ok) return review;
  const saved = await saveReviewFile(projectPath ?? "", review.reviewId, review.text);
  if (saved.ok) setArchitectReviewSavedFile(review.reviewId, `${projectPath}/${saved.path}`);
  return { ok: true, reviewId: review.reviewId };
}
