/*
 * Compares the files of one section of an app with their state at an earlier ref, and either lists
 * the differences or puts the old files back. Both paths go through `lookBack`, which writes the
 * old project into a trial folder, finds the section in today's map and hands the differences to a
 * callback. A rewind then narrows that list by the shared-file flags, may compare type errors in a
 * second trial folder, and keeps a checkpoint before it touches the project. The preview stops at
 * the list.
 */
import { copyFileSync, mkdirSync, readFileSync, rmSync } from "node:fs";
import { copyFile, mkdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { SectionOperations, SectionRewindPreview } from "#common/operations/section-operations.ts";
import { someNames } from "#common/text/some-names.ts";
import { AppMaps } from "../atlas/app-maps.ts";
import { CheckpointStore } from "../checkpoints/checkpoint-store.ts";
import { askRepository } from "../checkpoints/exact-git.ts";
import { isKeptOut, look } from "../checkpoints/kept-files.ts";
import type { WholeChanges } from "../checkpoints/whole-changes.ts";
import { newErrors } from "../coder/checks/code-error.ts";
import { listRepoFiles } from "../coder/repo-files.ts";
import { runGit } from "../coder/run-git.ts";
import { filesOfOthers, findPlace, type AppPlace } from "./app-places.ts";
import { copyDependencies } from "./copy-dependencies.ts";
import { describeErrors, hasTypeScript, inTrialFolder } from "./trial-folder.ts";

const mostNamed = 5;

export interface RewindTools {
  changes: WholeChanges;
  /** Where folders for a trial are made. */
  trials: string;
  /**
   * Serves the project as it stands; the old copy is read through an `AppMaps` of its own in
   * `lookBack`.
   */
  maps: AppMaps;
}

interface SectionRewind extends Pick<Parameters<SectionOperations["atlasExecuteSurgicalRewind"]>[0], "includeSharedFiles" | "confirmSharedFiles" | "runTscGate"> {
  project: string;
  slug: string;
  /**
   * A checkpoint that the project's store knows, or else whatever git can resolve to a commit.
   */
  targetRef: string;
}

type Change = SectionRewindPreview["changes"][number];

/** The section's files as they were at a commit or a checkpoint. */
interface Past {
  /** The whole project as it was then. */
  folder: string;
  commitShort: string;
  /**
   * As today's map has it, not the map of the old copy.
   */
  place: AppPlace;
  /**
   * Own files first, then shared ones. Files with the same bytes then and now aren't in it.
   */
  changes: Change[];
}

export function previewRewind(tools: RewindTools, { project, slug, targetRef }: Pick<SectionRewind, "project" | "slug" | "targetRef">): Promise<SectionRewindPreview> {
  return lookBack(tools, { project, slug, targetRef }, async ({ commitShort, changes }) => ({ targetRef, commitShort, changes }));
}

/** All of them or none. The files of other sections aren't touched, unless the owner has agreed to it. */
export function rewindSection(tools: RewindTools, rewind: SectionRewind): Promise<{ restoredFiles: string[]; preRewindTag: string; isTypeChecked: boolean }> {
  const { project, targetRef, includeSharedFiles, confirmSharedFiles, runTscGate } = rewind;
  return lookBack(tools, rewind, async (past) => {
    const shared = past.changes.filter(({ isShared }) => isShared).map(({ filePath }) => filePath);
    // With one own and one shared file changed: without `includeSharedFiles` the shared one is
    // just left out below, with it but unconfirmed this throws before anything is written, and
    // with both flags the two files are restored.
    if (includeSharedFiles && !confirmSharedFiles && shared.length > 0) {
      throw new Error(`Other sections use ${someNames(shared, mostNamed)} too. Confirm that they may change.`);
    }
    const changes = past.changes.filter(({ isShared }) => includeSharedFiles || !isShared);
    if (changes.length === 0) throw new Error(`The files of "${past.place.title}" are as they were at ${targetRef} already.`);
    // Goes back to the caller too, so that a rewind without a check, be it unwanted or for lack of
    // TypeScript, isn't reported as checked.
    const isTypeChecked = runTscGate && hasTypeScript(project);
    if (isTypeChecked) await refuseNewErrors(tools, project, past.folder, changes);

    const files = changes.map(({ filePath }) => filePath);
    // Taken before the checkpoint is written. A file that is to be recreated has no stats and so
    // no entry here.
    const saved = new Map(files.flatMap((file) => {
      const stats = look(join(project, file));
      return stats ? [[file, stats] as const] : [];
    }));
    // Has to come before the change, while the files still hold what the rewind replaces. If it
    // throws, the project is as it was.
    const preRewindTag = await new CheckpointStore(project).keepBefore({ restoredFrom: targetRef, files }, new Date());
    await tools.changes.make(async ({ ready, carryOut }) => {
      for (const { filePath, change } of changes) {
        // It has no counterpart in the old copy, so copying it would fail. `carryOut` learns of it
        // from the list alone.
        if (change === "removed") continue;
        mkdirSync(dirname(join(ready, filePath)), { recursive: true });
        copyFileSync(join(past.folder, filePath), join(ready, filePath));
      }
      const asTreeChange = { restored: "changed", recreated: "added", removed: "removed" } as const;
      await carryOut({ folder: project, changes: changes.map(({ filePath, change }) => ({ path: filePath, change: asTreeChange[change] })), saved });
    });
    return { restoredFiles: files, preRewindTag, isTypeChecked };
  });
}

/**
 * The work runs inside the trial folder's callback, so whatever reads `past.folder` has to be
 * awaited there.
 */
async function lookBack<Result>(
  { trials, maps }: RewindTools, { project, slug, targetRef }: Pick<SectionRewind, "project" | "slug" | "targetRef">, work: (past: Past) => Promise<Result>,
): Promise<Result> {
  const { index: now } = await maps.read(project);
  const place = findPlace(now, slug);
  return inTrialFolder(trials, async ({ folder: made }) => {
    const { folder, commitShort } = await writePast(project, targetRef, made);
    const others = filesOfOthers(now, place);
    // Files that it had then, and that are gone since. Under its route of today, it may not have been there yet.
    const then = await new AppMaps().read(folder).then(({ index }) => findPlace(index, place.id).files).catch(() => []);
    // A set, since most files may be in both lists and would otherwise be compared twice. What
    // another section uses today is dropped even if it once belonged to this one alone.
    const own = new Set([...place.files, ...then].filter((file) => !others.has(file)));
    const changes = [
      ...[...own].flatMap((file) => changeOf(project, folder, file, false)),
      ...place.sharedSpineFiles.flatMap((file) => changeOf(project, folder, file, true)),
    ];
    return work({ folder, commitShort, place, changes });
  });
}

/**
 * Gives one change or none, for `flatMap`. The words tell what happens to today's file: there then
 * but not now is "recreated", there now but not then is "removed", and different bytes are
 * "restored".
 */
function changeOf(project: string, past: string, filePath: string, isShared: boolean): Change[] {
  if (isKeptOut(filePath)) return [];
  const [now, then] = [textOf(join(project, filePath)), textOf(join(past, filePath))];
  if (now === null && then === null) return [];
  if (now === null) return [{ filePath, change: "recreated", isShared }];
  if (then === null) return [{ filePath, change: "removed", isShared }];
  return now.equals(then) ? [] : [{ filePath, change: "restored", isShared }];
}

function textOf(path: string): Buffer | null {
  // A folder at that path counts as no file. An empty file gives an empty buffer, not null, so it
  // still differs from a missing one.
  return look(path)?.isFile() ? readFileSync(path) : null;
}

/** The project as it was, as git would check it out, or as the checkpoint has kept it. */
async function writePast(project: string, ref: string, into: string): Promise<{ folder: string; commitShort: string }> {
  const store = new CheckpointStore(project);
  // What stood there before an earlier rewind has a name as well.
  if (await store.has(ref)) return { folder: into, commitShort: await store.writeTo(into, ref) };
  const [commit = "", commitShort = ""] = await findCommit(project, ref);
  const [prefix = ""] = await askRepository(project, "--show-prefix");
  // An index of its own: `read-tree` would otherwise overwrite the project's, and with it what is
  // staged there.
  const env = { GIT_INDEX_FILE: join(into, ".git-index") };
  await runGit(project, ["read-tree", commit], { env });
  // Git puts the prefix before each name as it stands, so without the last slash the files would
  // land beside the folder.
  await runGit(project, ["checkout-index", "--all", `--prefix=${into}/`], { env });
  await rm(env.GIT_INDEX_FILE);
  // Names in the index begin at the repository's top. For a project in `apps/web/` the old copy is
  // therefore at `apps/web` within the folder.
  return { folder: join(into, prefix), commitShort };
}

async function findCommit(project: string, ref: string): Promise<string[]> {
  try {
    // `^{commit}` leads from an annotated tag to its commit and fails for a ref to a file or tree.
    // `--end-of-options` keeps a ref that begins with a dash from being read as an option.
    const commit = (await runGit(project, ["rev-parse", "--verify", "--quiet", "--end-of-options", `${ref}^{commit}`])).trim();
    return [commit, (await runGit(project, ["rev-parse", "--short", commit])).trim()];
  } catch {
    throw new Error(`The project has no commit, tag or checkpoint "${ref}".`);
  }
}

/** The project as it stands, unsaved work included, with and without the change. */
async function refuseNewErrors({ trials }: RewindTools, project: string, past: string, changes: readonly Change[]): Promise<void> {
  await inTrialFolder(trials, async ({ folder, findTypeErrors }) => {
    const bring = async (from: string, file: string) => {
      // `copyFile` makes no parent folders.
      await mkdir(dirname(join(folder, file)), { recursive: true });
      await copyFile(join(from, file), join(folder, file));
    };
    for (const file of await listRepoFiles(project)) await bring(project, file);
    await copyDependencies(project, folder);
    // Has to run before the loop below changes the folder: errors that the project has already are
    // the measure, and don't by themselves stop a rewind.
    const before = await findTypeErrors();
    for (const { filePath, change } of changes) {
      // `force`, because a file that is to be recreated isn't there yet.
      rmSync(join(folder, filePath), { force: true });
      if (change !== "removed") await bring(past, filePath);
    }
    const errors = newErrors(before, await findTypeErrors());
    if (errors.length > 0) throw new Error(`Nothing was changed: the project would have a new type error. ${describeErrors(errors)}`);
  });
}
