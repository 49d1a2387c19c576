import type { CheckpointFileChange } from "#common/operations/checkpoint-operations.ts";
import { namesIn } from "../coder/run-git.ts";
import { withoutSecretsInDiff } from "../coder/secrets-read.ts";
import type { ExactGit } from "./exact-git.ts";
import type { TreeChange } from "./tree-changes.ts";

const mostPatches = 100;
const longestPatch = 20_000;
/** Git takes anything larger for no text. So all patches together stay within what one command may print. */
const largestText = 250_000;
const plain = ["-c", `core.bigFileThreshold=${largestText}`, "diff-tree", "-r", "--no-renames", "--no-ext-diff", "--no-textconv", "--no-color"];

/** The lines behind the changes. Of very many files, the later ones come without. For models, `readIn` is the folder, and its secrets stay out. */
export async function describeChanges(git: ExactGit, from: string, to: string, changes: readonly TreeChange[], readIn?: string): Promise<CheckpointFileChange[]> {
  if (changes.length === 0) return [];
  // Git would print two patches for a file that has become a link.
  const shown = changes.filter(({ isOtherKind }) => !isOtherKind).slice(0, mostPatches).map(({ path }) => path);
  const [counts, patches] = await Promise.all([
    git([...plain, "--numstat", "-z", from, to]).then(namesIn),
    shown.length > 0 ? git([...plain, "--patch", from, to, "--", ...shown.map((path) => `:(literal)${path}`)]) : "",
  ]);
  const linesOf = new Map(counts.map((line) => {
    const [added = "", removed = "", ...path] = line.split("\t");
    return [path.join("\t"), { addedLines: Number(added), removedLines: Number(removed) }];
  }));
  const told = readIn === undefined ? patches : await withoutSecretsInDiff(patches, readIn);
  const patchOf = new Map(told.split("\ndiff --git ").map((patch, index) => [shown[index], patch]));
  return changes.map(({ path: filePath, change }) => {
    const lines = linesOf.get(filePath);
    const isText = lines && !Number.isNaN(lines.addedLines);
    return { filePath, change, ...(isText && lines), patch: isText ? changedLines(patchOf.get(filePath) ?? "") : "" };
  });
}

function changedLines(patch: string): string {
  const start = patch.indexOf("\n@@ ");
  // What comes before tells the file's name again.
  const lines = start < 0 ? "" : patch.slice(start + 1);
  return lines.length > longestPatch ? `${lines.slice(0, lines.lastIndexOf("\n", longestPatch))}\n…` : lines;
}
