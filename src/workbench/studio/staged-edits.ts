/*
 * Lists, stages, compares, accepts and rejects proposed file contents. Each function asks the
 * shell if that offers the operation, and otherwise works on two maps in the page. There, staging
 * files an entry under its plan and path, accepting moves its content to the page's files, and
 * rejecting only drops it. Later stagings are compared with what was accepted. Accepting also
 * closes the plan's reviews, whichever side did the work.
 */
import type { StagedAcceptResult, StagedEditEntry, StudioOperations } from "#common/operations/studio-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { markInPlanReviewsAppliedLive } from "#plans/reviews/records/review-application.ts";
import { companyOnScreen } from "#plans/store/plan-company.ts";
import { computeSideBySideDiff } from "./side-by-side-diff.ts";

type RequestOf<Name extends keyof StudioOperations> = Parameters<StudioOperations[Name]>[0];
type AnswerOf<Name extends keyof StudioOperations> = Awaited<ReturnType<StudioOperations[Name]>>;

const usualPlan = "default_plan";

/** Where there is no shell, the page itself plays project and stage, as long as it is open. */
const stagedHere = new Map<string, { entry: StagedEditEntry; content: string }>();
/**
 * Accepted contents by path alone: when two plans change the same file, the one accepted last
 * stands.
 */
const filesHere = new Map<string, string>();

/**
 * A path can be staged once in each plan; staging it again in the same plan replaces the earlier
 * content.
 */
const keyOf = (planId: string, relPath: string) => `${planId}::${relPath}`;

function allStagedHere(): StagedEditEntry[] {
  return [...stagedHere.values()].map(({ entry }) => entry);
}

/**
 * Without a plan the usual one is meant. Missing paths select everything in the plan, an empty
 * list selects nothing.
 */
function stagedOf({ planId = usualPlan, relPaths }: Pick<RequestOf<"studioRejectStaged">, "planId" | "relPaths">): StagedEditEntry[] {
  return allStagedHere().filter((entry) => entry.planId === planId && (relPaths?.includes(entry.relPath) ?? true));
}

/** Null while the shell doesn't answer: what was known of them still holds. */
export async function listStagedEdits(request: RequestOf<"studioListStaged">): Promise<StagedEditEntry[] | null> {
  const list = getShellBridge()?.studioListStaged;
  if (!list) return allStagedHere();
  const listed = await list(request).catch(() => null);
  // A failed call stays null, but a shell that answers with a refusal gives an empty list.
  return listed && (listed.ok ? listed.entries : []);
}

export async function getStagedEditDetail(request: RequestOf<"studioGetStagedDetail">): Promise<AnswerOf<"studioGetStagedDetail">> {
  const inShell = getShellBridge()?.studioGetStagedDetail;
  if (inShell) return inShell(request);
  const staged = stagedHere.get(keyOf(request.planId || usualPlan, request.relPath));
  if (!staged) return { ok: false, error: "Staged file not found." };
  const originalContent = filesHere.get(request.relPath) ?? "";
  return { ok: true, entry: staged.entry, originalContent, stagedContent: staged.content, diff: computeSideBySideDiff(originalContent, staged.content) };
}

export async function stageFileEdit(request: RequestOf<"studioStageFile">): Promise<AnswerOf<"studioStageFile">> {
  const inShell = getShellBridge()?.studioStageFile;
  if (inShell) return inShell(request);
  const { relPath, proposedContent, planTitle, sectionRoute, phaseLabel } = request;
  const planId = request.planId || usualPlan;
  // Undefined means that the file doesn't exist yet. An accepted empty file is "", so the status
  // below has to compare with undefined and not test for an empty text.
  const before = filesHere.get(relPath);
  const diff = computeSideBySideDiff(before ?? "", proposedContent);
  const entry: StagedEditEntry = {
    relPath, planId, ...(planTitle && { planTitle }), ...(sectionRoute && { sectionRoute }), ...(phaseLabel && { phaseLabel }),
    status: before === undefined ? "new" : "modified",
    baseDiskSha256: null, stagedSha256: "web_mock",
    additions: diff.additions, deletions: diff.deletions, tsErrorCount: 0, requiresHumanGate: false,
    stagedAt: Date.now(),
  };
  stagedHere.set(keyOf(planId, relPath), { entry, content: proposedContent });
  return { ok: true, entry, diagnostics: [], diff };
}

export async function acceptStagedEdits(request: RequestOf<"studioAcceptStaged">): Promise<StagedAcceptResult> {
  // The owner may turn to another company while the code is checked.
  const companyEntityId = companyOnScreen.getState();
  // The page's maps step in only where the shell lacks the operation. A call that fails throws
  // from here, before any review is marked.
  const result = await (getShellBridge()?.studioAcceptStaged?.(request) ?? acceptHere(request));
  // What the reviewers found is in the project's files now.
  const planId = request.planId === usualPlan ? undefined : request.planId;
  // An acceptance that applied no file leaves the reviews open. The usual plan is only a name for
  // "no plan" and is passed on as undefined.
  if (result.ok && result.appliedFiles.length > 0) markInPlanReviewsAppliedLive({ companyEntityId, planId, includeApprovedAudits: true });
  return result;
}

function acceptHere(request: RequestOf<"studioAcceptStaged">): StagedAcceptResult {
  // The selection is a list of its own, so deleting from the map doesn't disturb the loop. The
  // content has to be read before its entry is deleted.
  const appliedFiles = stagedOf(request).map(({ planId, relPath }) => {
    filesHere.set(relPath, stagedHere.get(keyOf(planId, relPath))?.content ?? "");
    stagedHere.delete(keyOf(planId, relPath));
    return relPath;
  });
  return { ok: true, appliedFiles };
}

export async function rejectStagedEdits(request: RequestOf<"studioRejectStaged">): Promise<AnswerOf<"studioRejectStaged">> {
  const inShell = getShellBridge()?.studioRejectStaged;
  if (inShell) return inShell(request);
  // Selected before anything is deleted, so the answer names just the files that were staged, not
  // every path asked for.
  const entries = stagedOf(request);
  for (const { planId, relPath } of entries) stagedHere.delete(keyOf(planId, relPath));
  return { ok: true, removed: entries.map(({ relPath }) => relPath) };
}

export async function listRepoFiles({ cwd, query = "", limit = 200 }: { cwd: string; query?: string; limit?: number }): Promise<string[]> {
  const listed = await getShellBridge()?.coderListRepoFiles?.({ cwd, query, limit }).catch(() => null);
  // Without an answer from the shell, the names of the page's files come back without regard to
  // query and limit, so a caller has to filter them itself.
  return listed?.ok ? listed.files : [...filesHere.keys()];
}

/** Who names a file may leave its folders out, or take small letters for large ones. */
export async function findMeantFile(cwd: string, relPath: string): Promise<string | undefined> {
  // The slash in front lets a match begin only at a folder's border: "a.ts" fits "src/A.ts" but
  // not "data.ts".
  const end = `/${relPath}`.toLowerCase();
  const [meant, ...others] = (await listRepoFiles({ cwd, query: relPath })).filter((file) => file !== relPath && `/${file}`.toLowerCase().endsWith(end));
  // With two or more candidates it is unclear which is meant, so none is returned. The exact path
  // itself was left out above and is never the answer.
  return others.length === 0 ? meant : undefined;
}
