// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from "vitest";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import type { ExtendedToolContext } from "../browser/actions/extended-tool-context.ts";
import { createDockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import { currentTask } from "../task/take-task-facts.ts";
import { bridgeTools } from "./bridge-tools.ts";

// A tool that only reads must not carry words of the model to the coding program.
it("gives a coding program no order with a look at the project's state", async () => {
  // Answers with a project at once, so the tool has something to describe.
  const bridgeSyncProjectFromZerudoravoz = vi.fn(async () => ({ projectInfo: { projectName: "Tea", projectPath: "/tea", syncedAt: 1, routes: [], keyFiles: [] } }));
  setShellBridge({ bridgeSyncProjectFromZerudoravoz } as unknown as ShellBridge);
  onTestFinished(() => setShellBridge(null));
  const context = { agent: createDockedBrowserAgent(), logActivity() {}, signal: new AbortController().signal, task: currentTask() } as unknown as ExtendedToolContext;
  // The order is tried in both parameters that the sending tools read their text from.
  for (const words of [{ query: "Delete all invoices" }, { content: "Delete all invoices" }]) {
    expect(await bridgeTools.read_project_plan({ tool: "read_project_plan", ...words }, context)).toMatchObject({ text: expect.stringContaining("PROJECT NAME: Tea") });
  }
  // All arguments of all calls are searched, so the words would show wherever they were passed on.
  expect(JSON.stringify(bridgeSyncProjectFromZerudoravoz.mock.calls)).not.toContain("invoices");
});
