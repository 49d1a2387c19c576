import type { PlanSummary } from "#common/plans/plan-record.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { fetchPlanArtifact } from "../../store/fetch-plan.ts";
import { companyOfProject } from "../../store/plan-company.ts";
import type { GroundTruthFile } from "./council-prompts.ts";
import type { CouncilRun, CouncilRunRequest } from "../council-types.ts";
import { pickProjectCwdFromPlanLinks } from "./plan-project-folder.ts";
import { buildDiffAwareReReviewBlock } from "./re-review.ts";

const mostFiles = 8;
/** With the note in place of a middle that was left out, still short enough for every reviewer. */
const longestFile = 3000;

/** The project that the plan is about; undefined for one that belongs to none. */
export function projectFolderOf(planMarkdown: string, companyEntityId: string, plan: Pick<PlanSummary, "projectPath"> | undefined): string | undefined {
  // One company's files must not come before another's reviewers, nor its review into the other's folder.
  const registeredProjects = projectHub.getState().projects.filter((project) => companyOfProject(project) === companyEntityId);
  const active = registeredProjects.find(({ id }) => id === projectHub.getActiveProject()?.id);
  const fallbackCwd = plan?.projectPath ?? active?.path ?? "";
  return pickProjectCwdFromPlanLinks({ planMarkdown, registeredProjects, fallbackCwd }).cwd || undefined;
}

/** The files that the plan names, and what the project consists of; none where they can't be read. */
export async function readGroundTruth(
  { planMarkdown, planFilePath }: CouncilRunRequest, projectPath: string | undefined,
): Promise<GroundTruthFile[]> {
  const read = projectPath && getShellBridge()?.webAiReadContextFiles;
  if (!read) return [];
  const answer = await read({
    projectPath, paths: [], maxCharsPerFile: longestFile, includeWorkspaceDigest: true, planMarkdownHint: planMarkdown,
  }).catch(() => null);
  const files = (answer?.files ?? []).filter(({ path }) => path !== planFilePath);
  return files.slice(0, mostFiles).map(({ path, content }) => ({ relPath: path.replaceAll("\\", "/"), content }));
}

/** The last run on this plan, in whichever chat it stands. */
export function findPreviousRun({ planSlug, companyEntityId }: CouncilRunRequest): CouncilRun | undefined {
  const runs = chatStore.getState().sessions.flatMap(({ messages }) => messages.flatMap(({ planReviewCouncil: run }) => run ?? []));
  return runs.filter((run) => run.planSlug === planSlug && run.companyEntityId === companyEntityId).toSorted((one, other) => other.version - one.version)[0];
}

/** What has changed since then; "" where that can't be told. */
export async function changesSince(
  previous: CouncilRun | undefined, { planSlug, planMarkdown, companyEntityId }: CouncilRunRequest,
): Promise<string> {
  if (!previous || previous.legResults.length === 0) return "";
  const plan = await fetchPlanArtifact(planSlug, companyEntityId);
  const reviewed = plan?.revisions.findLast(({ createdAt }) => createdAt <= previous.startedAt);
  return buildDiffAwareReReviewBlock({
    previousPlanText: reviewed?.markdown,
    currentPlanText: planMarkdown,
    previousFindings: previous.findings.map(({ sectionRef, trap }) => `${sectionRef}: ${trap}`),
    previousVersion: previous.version,
  }).diffMarkdown;
}
