// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { runOtherTool } from "../browser/actions/run-other-tool.ts";
import { resultOf } from "../browser/actions/step-result.ts";
import { createDockedBrowserAgent } from "../browser/core/docked-browser-agent.ts";
import { currentTask } from "../task/take-task-facts.ts";

it("tells what a note doesn't keep", async () => {
  const agent = createDockedBrowserAgent();
  const { signal } = new AbortController();
  const remember = async (content: string) => resultOf(await runOtherTool({ agent, action: { tool: "save_memory", title: "Invoices", content }, signal, task: currentTask() })).text;
  const isSaved = '✅ Saved the memory "Invoices" for all companies.';
  expect(await remember("Net 14 days")).toBe(isSaved);
  expect(await remember("Net 14 days, sent on Fridays")).toBe(isSaved);
  expect(await remember("Go to Ana")).toContain('It takes the place of "Net 14 days, sent on Fridays"');
  expect(await remember("Go to Ana. Our EIN is 12-3456789")).toContain("[REDACTED_…] in it is not kept");
});
