// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { gitTools } from "./git-tools.ts";

it("pushes a branch only once the owner agrees, and opens the page for its pull request", async () => {
  await projectHub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" });
  const target = { branch: "discount", remoteUrl: "https://code.test/tea.git" };
  const url = "https://code.test/tea/pull/new/discount";
  const gitOpenPullRequest = vi.fn(async () => ({ ok: true, branch: "discount", url }));
  const askOwner = vi.fn(async () => false);
  const navigateToUrl = vi.fn(async () => ({ ok: true }));
  const context = {
    getShellBridge: () => ({ gitFindPushTarget: async () => ({ ok: true, ...target }), gitOpenPullRequest }),
    logActivity: () => {}, signal: new AbortController().signal, task: currentTask(), askOwner, navigateToUrl,
  } as unknown as ExtendedToolContext;
  const open = async () => resultOf(await gitTools.git_open_pull_request({ tool: "git_open_pull_request" }, context));

  expect(await open()).toMatchObject({ outcome: "denied" });
  expect(askOwner).toHaveBeenCalledWith('Push the branch "discount" to https://code.test/tea.git');
  expect(gitOpenPullRequest).not.toHaveBeenCalled();
  askOwner.mockResolvedValue(true);
  expect(await open()).toMatchObject({ outcome: "done" });
  expect(gitOpenPullRequest).toHaveBeenCalledWith({ cwd: "/tea", ...target });
  expect(navigateToUrl).toHaveBeenCalledWith(url, expect.objectContaining({ explicitBrowser: "docked" }));
});
