// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { allTools } from "#common/tools/all-tools.ts";
import { browserTools } from "../browser/actions/browser-tools.ts";
import { runOtherTool } from "../browser/actions/run-other-tool.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import { createDockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import { currentTask } from "../task/take-task-facts.ts";

it("has a handler for every tool that a model may name, and answers one without parameters in words", async () => {
  vi.stubGlobal("fetch", () => Promise.reject(new Error("No network here.")));
  const agent = createDockedBrowserAgent();
  const { signal } = new AbortController();
  const unknown: string[] = [];
  const unasked: string[] = [];
  for (const [tool, facts] of allTools) {
    if (browserTools.has(tool)) continue;
    const { text } = resultOf(await runOtherTool({ agent, action: { tool }, signal, task: currentTask(), isApproved: true }));
    if (!text || text.startsWith("Unknown browser tool")) unknown.push(tool);
    // Only its row can keep the owner from being asked about such a step.
    if (facts.reach && text.includes(`${tool} needs`) && !facts.needs) unasked.push(tool);
  }
  expect([unknown, unasked]).toEqual([[], []]);
});
