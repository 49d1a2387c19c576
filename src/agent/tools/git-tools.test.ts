// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { aimAtChange } from "./aim-at-change.ts";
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

it("takes back the chat's last change, once however often it is called, and tells whoever judges the step what that is", async () => {
  await projectHub.upsertProjectFromIdentityLock({ projectName: "Tea", projectPath: "/tea" });
  const task = currentTask();
  const change = (request: string, chat: string, at: number) => ({ request, chat, title: `Make it ${request}`, files: ["a.html"], at, isTakenBack: false });
  const changes = [change("blue", "another chat", 3), change("green", task.sessionId, 2), change("red", task.sessionId, 1)];
  const shell = {
    checkpointRestore: vi.fn(),
    changeList: async () => ({ ok: true, changes }),
    changeTurnBack: vi.fn(async ({ request }: { request: string }) => {
      const turned = changes.find((some) => some.request === request);
      if (turned) turned.isTakenBack = !turned.isTakenBack;
      return { ok: true, change: turned, files: ["a.html"], left: ["b.html"] };
    }),
  };
  setShellBridge(shell as unknown as ShellBridge);
  const context = { getShellBridge: () => shell, logActivity: () => {}, signal: new AbortController().signal, task } as unknown as ExtendedToolContext;
  const turn = async (tag?: string) => resultOf(await gitTools.git_rollback_checkpoint({ tool: "git_rollback_checkpoint", tag }, context)).text;

  expect((await aimAtChange({ tool: "git_rollback_checkpoint", change: "nothing" }, task)).action["change"]).toBe("Takes back what was changed for “Make it green”, in a.html");
  expect(await turn()).toContain("Took back a.html. b.html stays as it is");
  expect(await turn()).toContain("done already");
  expect(await turn("green")).toContain("Brought back a.html");
  expect(await turn("red")).toContain("Took back a.html");
  expect(shell.changeTurnBack.mock.calls.map(([{ request }]) => request)).toEqual(["green", "green", "red"]);
  expect(shell.checkpointRestore).not.toHaveBeenCalled();
});
