import { openChatsNaming } from "#conversation/saving/open-chats.ts";
import { chatStore, messagesHere } from "#conversation/session/chat-store.ts";
import { readContextFiles } from "../../project/context-files.ts";
import { fetchPlanArtifact } from "../../store/fetch-plan.ts";
import type { CouncilNotes, CouncilRun, CouncilRunRequest } from "../council-types.ts";
import { keptFindings } from "../kept-findings.ts";
import { findingInShort } from "../papers/council-archive.ts";
import type { GroundTruthFile } from "./council-prompts.ts";
import { buildDiffAwareReReviewBlock } from "./re-review.ts";

const mostFiles = 8;
/** With the note in place of a middle that was left out, still short enough for every reviewer. */
const longestFile = 3000;

/** The files that the plan names, and what the project consists of; none where they can't be read. */
export async function readGroundTruth(
  { planMarkdown, planFilePath }: CouncilRunRequest, projectPath: string | undefined,
): Promise<GroundTruthFile[]> {
  if (!projectPath) return [];
  const files = await readContextFiles({
    projectPath, paths: [], maxCharsPerFile: longestFile, includeWorkspaceDigest: true, planMarkdownHint: planMarkdown,
  });
  return files.filter(({ path }) => path !== planFilePath)
    .slice(0, mostFiles).map(({ path, content }) => ({ relPath: path.replaceAll("\\", "/"), content }));
}

export interface PreviousRun {
  run: CouncilRun;
  notes: CouncilNotes | undefined;
}

/** The runs on this plan, the last one first, in whichever chats they stand. */
export async function findPreviousRuns({ planSlug, companyEntityId }: Pick<CouncilRun, "planSlug" | "companyEntityId">): Promise<PreviousRun[]> {
  await openChatsNaming(`"planSlug":"${planSlug}"`);
  const runs = chatStore.getState().sessions.flatMap((chat) =>
    messagesHere(chat).flatMap(({ planReviewCouncil: run, councilNotes: notes }) => (run ? { run, notes } : [])));
  return runs.filter(({ run }) => run.planSlug === planSlug && run.companyEntityId === companyEntityId)
    .toSorted((one, other) => other.run.version - one.run.version);
}

/** What has changed since a reviewer last had his say; "" where that can't be told. */
export async function changesSince(
  runs: readonly PreviousRun[], { planSlug, planMarkdown, companyEntityId }: CouncilRunRequest,
): Promise<string> {
  const { run: previous, notes } = runs.find(({ run }) => run.legResults.length > 0) ?? {};
  if (!previous) return "";
  const kept = keptFindings(previous, notes);
  const rejected = previous.findings.filter((finding) => !kept.includes(finding));
  const plan = await fetchPlanArtifact(planSlug, companyEntityId);
  const reviewed = plan?.revisions.findLast(({ createdAt }) => createdAt <= previous.startedAt);
  return buildDiffAwareReReviewBlock({
    previousPlanText: reviewed?.markdown,
    currentPlanText: planMarkdown,
    previousFindings: [
      ...kept.map(findingInShort),
      ...rejected.map((finding) => `(Rejected by the owner: do not raise it again.) ${findingInShort(finding)}`),
    ],
    previousVersion: previous.version,
  }).diffMarkdown;
}
