/*
 * Describes git by one row: its facts, the switches each order may have, and whole phrases that
 * only ask. An order such as "push", found in neither orders nor asks, has no tame form here.
 */
import type { ProgramRow } from "./program-facts.ts";

/**
 * Shared by diff, show and log, so a name added here is allowed for all three. "output" must stay
 * out, since it writes a file.
 */
const diffNames = "stat|shortstat|numstat|name-only|name-status|summary|patch|no-patch|word-diff";

/**
 * In "switch -c mint", "mint" is the text of "-c" and leaves no operand, while "switch main" has
 * one too many. Unlike many rows elsewhere, asks is closed at its end: "stash list" matches,
 * "stash list -p" doesn't.
 */
export const gitProgram: ProgramRow = ["git", { runsOnlyNamed: true, goesBy: [".git/config"], startsBehind: /^run$/ }, {
  orders: {
    status: { letters: "bs", names: "branch|long|porcelain|short|untracked-files" },
    "ls-files": { letters: "cdimo", names: "cached|deleted|exclude-standard|ignored|modified|others" },
    diff: { letters: "bpuw", numbers: "U", names: `${diffNames}|cached|staged` },
    show: { letters: "pu", numbers: "U", names: `${diffNames}|oneline` },
    log: {
      letters: "pu", numbers: "nU", takesCount: true, names: `${diffNames}|all|decorate|graph|merges|no-decorate|no-merges|oneline|reverse`, values: "after|author|before|max-count|since|until",
    },
    branch: { letters: "arv", names: "all|list|remotes|show-current", mostOperands: 0 },
    tag: { letters: "l", names: "list", mostOperands: 0 },
    "rev-parse": { names: "abbrev-ref|short|show-toplevel" },
    fetch: { letters: "qv", names: "quiet", mostOperands: 1, allows: (text) => /^(?:origin)?$/.test(text), adds: true },
    // Git itself refuses a name that is taken.
    switch: { texts: "c", mostOperands: 0, adds: "-c" },
    checkout: { texts: "b", mostOperands: 0, adds: "-b" },
    mv: { letters: "v", mostOperands: 2, adds: true },
  },
  asks: /^(?:count-objects(?: -\w+)?|fsck(?: --(?:no-reflogs|unreachable))*|reflog(?: -\d+| --all)?|remote(?: -v)?|stash list|ls-remote(?: --\w+)* \w+|worktree list|config --get(?:-regexp)? \S+)$/,
  heedsFolder: true,
}];
