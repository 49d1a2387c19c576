/*
 * Answers questions about a project without writing to it: where a piece of the page comes from,
 * which styles a file uses, which files and reviews there are, and how a plan compares with the
 * app. Each operation resolves `cwd` with `folderWithin` inside `outcomeOf`, then passes the
 * folder to the code that does the searching.
 */
import { readdirSync, statSync } from "node:fs";
import { join } from "node:path";
import type { ReviewArtifact } from "#common/operations/live-page-operations.ts";
import type { AppMaps } from "../atlas/app-maps.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import { outcomeOf } from "../operations/outcome-of.ts";
import { readIfPossible } from "../projects/project-files.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import { lintPlan } from "./preflight-lint.ts";
import { findSourcePosition } from "./source-position.ts";

/**
 * Tests the end of the name, so "page.module.css" counts as well.
 */
const stylesheet = /\.(?:css|scss|sass|less|styl|pcss)$/i;
const reviewsFolder = ".daravor/reviews";

/** What the panels around the owner's running app ask of its project. */
export function livePageFamily({ maps, projects }: { maps: AppMaps; projects: ProjectRegistry }): OperationFamily {
  return () => ({
    livePageFindSource: ({ cwd, ...stack }) => outcomeOf(async () => ({ source: await findSourcePosition(projects.folderWithin(cwd), stack) })),

    livePageFindStyles: ({ cwd, filePath }) => outcomeOf(async () => {
      const imports = await maps.importsOf(projects.folderWithin(cwd), filePath);
      return { styleFiles: imports.filter((file) => stylesheet.test(file)) };
    }),

    studioListFiles: ({ cwd, maxFiles }) => outcomeOf(async () => {
      // The whole list is read first, so `maxFiles` shortens the answer and not the work.
      const files = await listRepoFiles(projects.folderWithin(cwd));
      return { files: files.slice(0, maxFiles).map((file) => ({ path: file })) };
    }),

    studioReviewListArtifacts: ({ cwd }) => outcomeOf(async () => ({ artifacts: listReviews(projects.folderWithin(cwd)) })),

    studioReviewPreflightLint: ({ cwd, planMarkdown }) => outcomeOf(async () => {
      // Resolved once, so the app's map and the list of files describe the same folder.
      const folder = projects.folderWithin(cwd);
      return { checks: lintPlan(planMarkdown, await maps.read(folder), await listRepoFiles(folder)) };
    }),
  });
}

/** The newest first. */
function listReviews(folder: string): ReviewArtifact[] {
  // A project without this folder has no reviews yet. `throwIfNoEntry` turns that case into an
  // empty list instead of an error.
  const entries = statSync(join(folder, reviewsFolder), { throwIfNoEntry: false }) ? readdirSync(join(folder, reviewsFolder), { withFileTypes: true }) : [];
  // `isFile` leaves out folders and symbolic links, even when their names end in ".md".
  const reviews = entries.filter((entry) => entry.isFile() && entry.name.endsWith(".md")).map(({ name }) => {
    const relPath = `${reviewsFolder}/${name}`;
    // The `m` flag finds the first top-level heading on any line, and "##" doesn't match. Without
    // one, the name serves: "cart.md" is shown as "cart".
    const title = /^#\s+(.+)$/m.exec(readIfPossible(folder, relPath))?.[1]?.trim();
    // The time is that of the last change to the file, so editing an old review moves it to the
    // top.
    return { relPath, title: title || name.replace(/\.md$/, ""), savedAt: statSync(join(folder, relPath)).mtimeMs };
  });
  return reviews.toSorted((one, other) => other.savedAt - one.savedAt);
}
