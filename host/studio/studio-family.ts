/*
 * Offers the workbench's operations: reading a project file, staging proposals with their diff and
 * compiler errors, and accepting or rejecting them. Before any of these is served, acceptances
 * that a kill interrupted are finished in the registered folders. Each staging operation then
 * resolves cwd to its project and works on a fresh StagedFiles, whose state is on disk. Accepting
 * runs through a fixed order: the owner's gate, a checkpoint, then the writing inside a recorded
 * change that can be turned back.
 */
import { isActingFile } from "#common/guards/programs/acting-files.ts";
import type { StagedEditEntry } from "#common/operations/studio-operations.ts";
import { ChangeStore } from "../checkpoints/change-store.ts";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";
import type { CompilerChecks } from "../coder/checks/compiler-gate.ts";
import type { DataFolder } from "../data/data-folder.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { readProjectFile } from "../projects/project-files.ts";
import { ProjectRegistry } from "../projects/project-registry.ts";
import { compareTexts } from "./side-by-side.ts";
import type { SidekickContext } from "./sidekick-context.ts";
import { StagedFiles } from "./staged-files.ts";

const usualPlan = "default_plan";
/**
 * Matches db/migrations/001.ts and seed.sql, but not a file called migrations.ts, because a
 * separator must follow the folder name.
 */
const changesData = /(?:^|[/\\])migrations?[/\\]|\.sql$/i;

interface StudioTools {
  checks: CompilerChecks;
  sidekick: SidekickContext;
}

/** The code workbench: the project's files, and those that wait beside them for the owner. */
export function studioFamily({ path, database }: Pick<DataFolder, "path" | "database">, { checks, sidekick }: StudioTools): OperationFamily {
  const registry = new ProjectRegistry(database, path);
  for (const folder of registry.folders()) finishInterrupted(folder, path);

  const stageIn = (cwd: string) => {
    const folder = registry.folderWithin(cwd);
    return { folder, staged: new StagedFiles(folder, path) };
  };

  return () => ({
    readWorkbenchFile: ({ cwd, relPath }) => outcomeOf(async () => {
      const content = readProjectFile(registry.folderWithin(cwd), relPath);
      // Decoding puts U+FFFD in place of bytes that aren't valid UTF-8, so saving the text would
      // lose the original bytes. Empty and absent files pass.
      if (content && /[\0\uFFFD]/.test(content)) throw new Error(`${relPath} holds no text in UTF-8, and saving it from here would damage it.`);
      return { exists: content !== null, content: content ?? "" };
    }),

    studioListStaged: ({ cwd, planId }) => outcomeOf(async () => {
      const { staged } = stageIn(cwd);
      // Here a missing planId means every plan, not the usual one as in the operations below.
      return { entries: planId ? staged.list(planId) : staged.listAll() };
    }),

    studioGetStagedDetail: ({ cwd, planId = usualPlan, relPath }) => outcomeOf(async () => {
      const { folder, staged } = stageIn(cwd);
      const entry = staged.list(planId).find((some) => some.relPath === relPath);
      if (!entry) throw new Error("Staged file not found.");
      // A file that doesn't exist yet is compared with an empty text, so its lines all show as
      // added.
      const originalContent = readProjectFile(folder, relPath) ?? "";
      const stagedContent = staged.contentOf(planId, relPath);
      return { entry, originalContent, stagedContent, diff: compareTexts(originalContent, stagedContent) };
    }),

    studioStageFile: ({ cwd, planId = usualPlan, planTitle, relPath, proposedContent, sectionRoute, phaseLabel, baseDiskSha256 }) => outcomeOf(async () => {
      const { folder, staged } = stageIn(cwd);
      const before = readProjectFile(folder, relPath);
      const diff = compareTexts(before ?? "", proposedContent);
      // Errors that the file had before don't count against the proposal; for a new file there is
      // no text before.
      const { errors } = await checks.findNewErrors(folder, relPath, { before: before ?? undefined, text: proposedContent });
      const entry: Omit<StagedEditEntry, "baseDiskSha256" | "stagedSha256"> = {
        relPath, planId, ...(planTitle && { planTitle }), ...(sectionRoute && { sectionRoute }), ...(phaseLabel && { phaseLabel }),
        status: before === null ? "new" : "modified",
        additions: diff.additions, deletions: diff.deletions,
        tsErrorCount: errors.length,
        requiresHumanGate: isActingFile(relPath) || changesData.test(relPath),
        stagedAt: Date.now(),
      };
      const diagnostics = errors.map(({ filePath, line, message }) => (filePath === relPath ? { line, message } : { line: 1, message: `${filePath}:${line}: ${message}` }));
      // baseDiskSha256 is passed on as it came, since undefined and null mean different things to
      // stage.
      return { entry: staged.stage(entry, proposedContent, baseDiskSha256), diagnostics, diff };
    }),

    async studioAcceptStaged({ cwd, planId = usualPlan, relPaths, humanApproved }) {
      const { folder, staged } = stageIn(cwd);
      const entries = staged.list(planId).filter(({ relPath }) => relPaths?.includes(relPath) ?? true);
      const sensitive = entries.filter(({ requiresHumanGate }) => requiresHumanGate).map(({ relPath }) => relPath);
      // One sensitive file holds back the whole selection, and the entries stay on the stage until
      // a call comes with the approval.
      if (sensitive.length > 0 && !humanApproved) return { ok: false, appliedFiles: [], pausedForHumanGate: sensitive };
      // Returns before the checkpoint, so that accepting nothing leaves neither a tag nor a
      // change.
      if (entries.length === 0) return { ok: true, appliedFiles: [] };
      // New entries are put in front of the index, so the title comes from the latest staged one
      // that has any.
      const planTitle = entries.find((entry) => entry.planTitle)?.planTitle;
      const title = planTitle ? `Waiting changes of “${planTitle}”` : "Waiting changes";
      // The request is the name under which ChangeStore can turn this change back, and `only`
      // holds the accepted paths.
      const change = { request: `accepted_${Date.now()}`, chat: "", title, only: entries.map(({ relPath }) => relPath) };
      // Without git there is none, and the owner is told so by its absence.
      const checkpointTag = await new CheckpointStore(folder).create("before staged files", new Date()).then(({ tag }) => tag, () => undefined);
      const accepted = await new ChangeStore(folder).during(change, async () => staged.accept(planId, entries));
      // A refused acceptance has changed nothing, so it names no checkpoint even though one was
      // made.
      return { ...accepted, ...(accepted.ok && checkpointTag && { checkpointTag }) };
    },

    studioRejectStaged: async ({ cwd, planId = usualPlan, relPaths }) => ({ ok: true, removed: stageIn(cwd).staged.remove(planId, relPaths) }),

    studioUpdateSidekickContext: async (context) => sidekick.update(context),
  });
}

/** A folder may be gone, or belong to somebody else by now. */
function finishInterrupted(folder: string, dataFolder: string): void {
  // Caught for each folder by itself: one that fails must not keep the others, or the studio, from
  // starting.
  try {
    new StagedFiles(folder, dataFolder).finishAccepting();
  } catch (error) {
    console.error("[DaraVor Host] Staged files could not be taken over to the end", error);
  }
}
