// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { withUsualNames } from "../browser/actions/usual-names.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { manageQaDevServer } from "./qa-dev-server-tool.ts";

const tool = "manage_qa_dev_server";

// Each row holds what a model wrote and the action that the shell must get. "STATUS" is lowered,
// and "restart" splits into one word that is neither "stop" nor "status", so it starts.
it.each<[written: AgentAction, action: string]>([
  [{ tool, devServerAction: "stop" }, "stop"],
  [{ tool, command: " Stop" }, "stop"],
  [{ tool, action: "stop_server" }, "stop"],
  [{ tool, action: tool, command: "STATUS" }, "status"],
  [{ tool, action: tool }, "start"],
  [{ tool, command: "restart" }, "start"],
])("does with %j: %s", async (written, action) => {
  // With running false, a start goes on to its second call instead of counting as a healthy
  // server.
  const qaManageDevServer = vi.fn(async () => ({ ok: true, cwd: "/tea", running: false }));
  const context: Partial<ExtendedToolContext> = {
    getShellBridge: () => ({ qaManageDevServer }) as Partial<ShellBridge> as ShellBridge, logActivity: vi.fn(), signal: new AbortController().signal, task: currentTask(),
  };
  await manageQaDevServer(withUsualNames({ ...written, cwd: "/tea" }), context as ExtendedToolContext);
  // It checks the last call because a start with a folder first asks for the status through the
  // same function.
  expect(qaManageDevServer).toHaveBeenLastCalledWith(expect.objectContaining({ action }));
});
