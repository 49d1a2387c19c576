/*
 * Answers requests about section worktrees and rewinds by handing them to the worktree store and
 * the rewind functions. Each handler first turns the caller's `cwd` into a project folder through
 * the registry, so the code behind it never works with the path as it was sent. Most answers are
 * wrapped by `outcomeOf`; a merge has answers of its own shape and goes out as it is.
 */
import type { SectionOperations } from "#common/operations/section-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import { previewRewind, rewindSection, type RewindTools } from "./section-rewind.ts";
import type { SectionWorktrees } from "./section-worktrees.ts";

type OfferedHere = Omit<SectionOperations, "atlasArchiveSectionPlan">;

export function worktreeFamily(worktrees: SectionWorktrees, projects: ProjectRegistry, rewindTools: RewindTools): OperationFamily {
  const operations: OfferedHere = {
    provisionSectionWorktree: ({ cwd, ...wanted }) => outcomeOf(async () => ({ worktree: await worktrees.provide(projects.folderOf(cwd), wanted) })),
    listSectionWorktrees: ({ cwd }) => outcomeOf(async () => {
      const project = projects.folderOf(cwd);
      // It has to come before the list is read, so that the answer shows the records as
      // `takeAlong` leaves them.
      await worktrees.takeAlong(project);
      return { worktrees: worktrees.list(project) };
    }),
    verifyAndMergeWorktree: async ({ cwd, worktreeId, humanConfirmed }) => {
      try {
        return await worktrees.merge(projects.folderOf(cwd), worktreeId, humanConfirmed);
      } catch (error) {
        // Just what `merge` throws ends here. A conflict or a question to the owner is a returned
        // answer.
        return { ok: false, error: reasonOf(error) };
      }
    },
    removeSectionWorktree: ({ cwd, worktreeId }) => outcomeOf(async () => {
      await worktrees.remove(projects.folderOf(cwd), worktreeId);
      return {};
    }),

    // The host's own map says which files are whose.
    atlasPreviewSurgicalRewind: ({ cwd, sectionSlug, targetRef }) => outcomeOf(async () => {
      const preview = await previewRewind(rewindTools, { project: projects.folderOf(cwd), slug: sectionSlug, targetRef });
      return { preview, ...preview };
    }),
    // `project` and `slug` stand after the spread, so nothing in the request can replace them.
    atlasExecuteSurgicalRewind: ({ cwd, sectionSlug, ...rewind }) => outcomeOf(async () =>
      rewindSection(rewindTools, { ...rewind, project: projects.folderOf(cwd), slug: sectionSlug })),
  };
  return () => operations;
}
