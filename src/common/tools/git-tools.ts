import type { ToolGroup } from "./tool-facts.ts";

/** What the project's files were, and the repositories that they come from and go to. */
export const gitToolFacts = {
  git_checkpoint: {
    effect: "changes", reach: null, worksOn: "project", otherNames: { label: ["message", "name", "title", "summary", "text"] }, example: { label: "Checkout works" },
    guide: "saves the project's files as they stand, without a commit: before changes that may go wrong",
  },
  git_rollback_checkpoint: {
    effect: "changes", reach: "code", worksOn: "project", otherNames: { tag: ["targetTag", "checkpointId", "checkpoint", "target"] }, example: {},
    guide: 'takes back what was changed last in the project\'s files; with "bringBack":true, it brings back what was taken back last. A "tag" names another change, or a checkpoint, to which all files then go back',
  },
  git_clone_repo: {
    effect: "changes", reach: "code", isLong: true, opens: ["url"], otherNames: { url: ["repoUrl", "repository", "repo", "target"], name: ["projectName"] },
    needs: [["url"]], example: { url: "https://github.com/owner/tea-shop.git" },
    guide: "brings a repository onto this computer, as a project",
  },
  git_create_branch: {
    effect: "changes", reach: "code", worksOn: "project", otherNames: { name: ["branch", "branchName", "title", "target"] }, needs: [["name"]], example: { name: "higher-discount" },
    guide: "begins a branch and changes to it",
  },
  git_open_pull_request: {
    effect: "changes", reach: "code", worksOn: "project", isLong: true, example: {},
    guide: "sends the branch to its server, once the owner agrees, and opens the page for the pull request. What isn't committed stays here",
  },
} as const satisfies ToolGroup;
