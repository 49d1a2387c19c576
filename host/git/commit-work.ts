import { existsSync } from "node:fs";
import { resolve } from "node:path";
import { askRepository, listOf } from "../checkpoints/exact-git.ts";
import { whileOthersWrite } from "../checkpoints/while-others-write.ts";
import { runGit } from "../coder/run-git.ts";
import { readStatus } from "./repository-state.ts";

const namesFromInput = ["--pathspec-from-file=-", "--pathspec-file-nul"];
/** No signature that somebody has to unlock, and no tidying up that goes on afterwards. */
const quietly = ["-c", "commit.gpgSign=false", "-c", "gc.auto=0", "-c", "maintenance.auto=false"];
const studio = {
  GIT_AUTHOR_NAME: "Studio", GIT_AUTHOR_EMAIL: "studio@localhost", GIT_COMMITTER_NAME: "Studio", GIT_COMMITTER_EMAIL: "studio@localhost",
};

/**
 * Commits those of the files that differ from the last commit, and nothing else that is staged. Files that the owner has staged in
 * part stay as they are, for a commit would take all of them.
 */
export function commitFiles(folder: string, files: readonly string[], message: string): Promise<{ committed: string[]; left: string[] }> {
  return whileOthersWrite(() => commitOnce(folder, files, message));
}

async function commitOnce(folder: string, files: readonly string[], message: string): Promise<{ committed: string[]; left: string[] }> {
  const wanted = new Set(files);
  const status = (await readStatus(folder)).filter(({ path }) => wanted.has(path));
  const unstaged = new Set(status.filter((file) => file.unstaged !== " ").map(({ path }) => path));
  const left = new Set(status.filter((file) => !" ?".includes(file.staged) && unstaged.has(file.path)).map(({ path }) => path));
  const taken = status.filter(({ path }) => !left.has(path));
  const committed = taken.map(({ path }) => path);
  if (committed.length === 0) return { committed, left: [...left] };
  await refuseWhileUnderWay(folder, rebases);

  const author = await committerIn(folder);
  const onFiles = (args: string[], paths: string[]) =>
    runGit(folder, args, { input: listOf(paths), env: { ...author, GIT_LITERAL_PATHSPECS: "1" } });
  const added = taken.filter((file) => file.staged === "?").map(({ path }) => path);
  // Git commits only files that it has heard of.
  if (added.length > 0) await onFiles(["add", "--intent-to-add", ...namesFromInput], added);
  try {
    await onFiles([...quietly, "commit", "--quiet", "--only", "-m", message, ...namesFromInput], committed);
  } catch (error) {
    if (added.length > 0) await onFiles(["rm", "--cached", "--quiet", ...namesFromInput], added).catch(() => {});
    throw error;
  }
  return { committed, left: [...left] };
}

/** The owner, or where git doesn't know him, the studio. */
export async function committerIn(folder: string): Promise<NodeJS.ProcessEnv> {
  return runGit(folder, ["var", "GIT_COMMITTER_IDENT"]).then(() => ({}), () => studio);
}

const rebases = ["rebase-merge", "rebase-apply"];

/** What the owner has begun would end up with another commit before it. */
export async function refuseWhileUnderWay(folder: string, names = [...rebases, "MERGE_HEAD", "CHERRY_PICK_HEAD", "REVERT_HEAD"]): Promise<void> {
  const places = await askRepository(folder, ...names.flatMap((name) => ["--git-path", name]));
  const index = names.findIndex((_name, nth) => existsSync(resolve(folder, places[nth] ?? "")));
  if (index >= 0) throw new Error(`A ${index < rebases.length ? "rebase" : "merge"} is under way in the project. Finish it first.`);
}
