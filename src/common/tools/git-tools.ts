import type { ToolGroup } from "./tool-facts.ts";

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
  git_clone_repo: {
    effect: "changes", reach: "code", isLong: true, opens: ["url"], otherNames: { url: ["repoUrl", "repository", "repo", "target"], name: ["projectName"] },
    needs: [["url"]], example: { url: "https://github.com/owner/tea-shop.git" },
    guide: "brings a repository onto this computer and opens it as a project",
  },
  git_create_branch: {
    effect: "changes", reach: "code", otherNames: { name: ["branch", "branchName", "title", "target"] }, needs: [["name"]], example: { name: "higher-discount" },
    guide: "begins a branch in the project, and changes to it",
  },
  git_open_pull_request: {
    effect: "changes", reach: "code", isLong: true, example: {},
    guide: "sends the project's branch to its server, once the owner agrees, and opens the page on which the pull request is written. What isn't committed stays here",
  },
} as const satisfies ToolGroup;
