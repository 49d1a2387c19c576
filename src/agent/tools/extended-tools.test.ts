// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { knownTools } from "#conversation/protocol/tool-vocabulary.ts";
import { browserTools } from "../browser/actions/browser-tools.ts";
import { runOtherTool } from "../browser/actions/run-other-tool.ts";
import { createDockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";

it("knows every tool that a model may name, and answers one without parameters in words", async () => {
  vi.stubGlobal("fetch", () => Promise.reject(new Error("No network here.")));
  const agent = createDockedBrowserAgent();
  const { signal } = new AbortController();
  const unknown: string[] = [];
  for (const tool of knownTools) {
    if (browserTools.has(tool)) continue;
    const answer = await runOtherTool({ agent, action: { tool }, signal }, true);
    if (!answer || answer.startsWith("Unknown browser tool")) unknown.push(tool);
  }
  expect(unknown).toEqual([]);
});
