import { namesIn } from "../coder/run-git.ts";
import type { ExactGit } from "./exact-git.ts";
import { isKeptOut } from "./kept-files.ts";

/** What turns one tree into another. */
export interface TreeChange {
  path: string;
  change: "added" | "changed" | "removed";
  /** Mode and object before and afterwards, as git reads them into an index. */
  before: string;
  entry: string;
  /** A link has become a file, or the other way round. */
  isOtherKind: boolean;
}

const submodule = "160000";

export async function changesBetween(git: ExactGit, from: string, to: string): Promise<TreeChange[]> {
  const fields = namesIn(await git(["diff-tree", "-r", "-z", "--raw", "--no-renames", "--no-abbrev", from, to]));
  const changes: TreeChange[] = [];
  for (let index = 0; index + 1 < fields.length; index += 2) {
    const [modeBefore = "", mode = "", objectBefore = "", object = "", status] = (fields[index] ?? "").slice(1).split(" ");
    const path = fields[index + 1] ?? "";
    if (isKeptOut(path) || modeBefore === submodule || mode === submodule) continue;
    const change = status === "A" ? "added" : status === "D" ? "removed" : "changed";
    changes.push({ path, change, before: `${modeBefore} ${objectBefore}`, entry: `${mode} ${object}`, isOtherKind: status === "T" });
  }
  return changes;
}
