import type { ToolGroup } from "./tool-facts.ts";

const noGit = {
  waitsFor: "the studio's own git tools only keep checkpoints so far",
  instead: 'Run git itself with "run_local_script".',
} as const;

/** What the project's files were, and the repositories that they come from and go to. */
export const gitToolFacts = {
  git_checkpoint: {
    effect: "changes", reach: null, otherNames: { label: ["message", "name", "title", "summary", "text"] }, example: { label: "Checkout works" },
    guide: "saves the project's files as they stand, without a commit. Do it before changes that may go wrong",
  },
  git_rollback_checkpoint: {
    effect: "changes", reach: "code", otherNames: { tag: ["targetTag", "checkpointId", "checkpoint", "target"] }, example: { tag: "checkout-works-20261225-083015" },
    guide: 'puts the project\'s files back as they were at a checkpoint; without a "tag", at the last one',
  },
  git_clone_repo: { effect: "changes", reach: "code", isLong: true, ...noGit },
  git_create_branch: { effect: "changes", reach: "code", ...noGit },
  git_open_pull_request: { effect: "changes", reach: "code", ...noGit },
} as const satisfies ToolGroup;
