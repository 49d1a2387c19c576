import type { Stats } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { join, resolve } from "node:path";
import { z } from "zod";
import { someNames } from "#common/text/some-names.ts";
import { askRepository, listOf } from "../checkpoints/exact-git.ts";
import { look } from "../checkpoints/kept-files.ts";
import type { WholeChanges } from "../checkpoints/whole-changes.ts";
import { namesIn, runGit } from "../coder/run-git.ts";
import { refuseWhileUnderWay } from "./commit-work.ts";
import { OwnersIndex } from "./owners-index.ts";
import { headOf } from "./repository-state.ts";

const mostNamed = 5;
const noteSchema = z.object({ index: z.string(), to: z.string() });

/**
 * Takes a working tree and its branch forward to a commit that follows theirs, as `git merge --ff-only` does. But a kill leaves
 * all of it or nothing. Unsaved work stays as it is, and where it stands in the way, nothing changes.
 */
export async function fastForward(changes: WholeChanges, root: string, to: string, message: string): Promise<void> {
  const from = await headOf(root);
  if (from === to) return;
  await runGit(root, ["merge-base", "--is-ancestor", from, to]).catch(() => {
    throw new Error("The project's branch has moved on meanwhile. Try again.");
  });
  await refuseWhileUnderWay(root);
  const [indexName = ""] = await askRepository(root, "--git-path", "index");
  const index = new OwnersIndex(resolve(root, indexName));
  const changed = await filesBetween(root, from, to);
  await changes.make(async ({ place, ready, carryOut }) => {
    const saved = await findUnchanged(root, changed, join(place, "index-before"));
    const after = { env: { GIT_INDEX_FILE: join(place, "index-after") } };
    await runGit(root, ["read-tree", to], after);
    const brought = changed.filter(({ change }) => change !== "removed").map(({ path }) => path);
    await runGit(root, ["checkout-index", `--prefix=${ready}/`, "-z", "--stdin"], { ...after, input: listOf(brought) });
    await carryOut({ folder: root, changes: changed, saved }, {
      note: { index: index.path, to },
      complete: () => index.replace(async (copy) => {
        const onCopy = { env: { GIT_INDEX_FILE: copy } };
        // Fails where something else is staged for one of the files.
        await runGit(root, ["read-tree", "-i", "-m", from, to], onCopy);
        // It ends with an error where other files have changed.
        await runGit(root, ["update-index", "-q", "--refresh"], onCopy).catch(() => {});
      }, async () => {
        await runGit(root, ["update-ref", "-m", message, "HEAD", to, from]);
      }),
    });
  });
}

/** After a kill. Gives whether the branch had got there, which comes last. */
export async function finishFastForward(root: string, note: unknown): Promise<boolean> {
  const known = noteSchema.safeParse(note);
  if (!known.success) return false;
  const isDone = await runGit(root, ["merge-base", "--is-ancestor", known.data.to, "HEAD"]).then(() => true, () => false);
  new OwnersIndex(known.data.index).takeBackInterrupted({ isDone });
  await removeBranchLocks(root, known.data.to);
  return isDone;
}

/** Of the very step that sets the branch to that commit. */
async function removeBranchLocks(root: string, to: string): Promise<void> {
  const branch = await runGit(root, ["symbolic-ref", "--quiet", "HEAD"]).then((name) => name.trim(), () => "HEAD");
  for (const name of new Set(["HEAD", branch])) {
    const [lock = ""] = await askRepository(root, "--git-path", `${name}.lock`);
    const text = await readFile(resolve(root, lock), "utf8").catch(() => null);
    if (text !== null && (text === "" || text.trim() === to)) await rm(resolve(root, lock), { force: true });
  }
}

interface FileBetween {
  path: string;
  change: "added" | "changed" | "removed";
  /** As git reads it into an index. */
  before: string;
}

/** Seen from the top of the working tree. What stands in a repository of its own is left alone, as git does. */
async function filesBetween(root: string, from: string, to: string): Promise<FileBetween[]> {
  const fields = namesIn(await runGit(root, ["diff-tree", "-r", "-z", "--raw", "--no-renames", "--no-abbrev", from, to]));
  return fields.flatMap((field, index) => {
    const [modeBefore = "", modeAfter, object = "", , letter = ""] = field.slice(1).split(" ");
    if (index % 2 === 1 || [modeBefore, modeAfter].includes("160000")) return [];
    const change = letter === "A" ? "added" : letter === "D" ? "removed" : "changed";
    return [{ path: fields[index + 1] ?? "", change, before: `${modeBefore} ${object}` }];
  });
}

/** The files that stand there, each as the last commit has it. Throws where one doesn't. */
async function findUnchanged(root: string, changed: readonly FileBetween[], indexFile: string): Promise<Map<string, Stats>> {
  const saved = new Map(changed.flatMap(({ path }) => {
    const file = look(join(root, path));
    return file && !file.isDirectory() ? [[path, file] as const] : [];
  }));
  const known = changed.filter(({ change }) => change !== "added");
  const env = { GIT_INDEX_FILE: indexFile };
  await runGit(root, ["update-index", "-z", "--index-info"], { env, input: listOf(known.map(({ path, before }) => `${before}\t${path}`)) });
  const otherwise = known.length > 0 ? namesIn(await runGit(root, ["diff", "--name-only", "-z"], { env })) : [];
  const unsaved = [...otherwise, ...changed.filter(({ path, change }) => change === "added" && saved.has(path)).map(({ path }) => path)];
  if (unsaved.length > 0) {
    throw new Error(`The project has unsaved work in ${someNames(unsaved, mostNamed)}, which the merge would change too. Commit it first; nothing was changed.`);
  }
  return saved;
}
