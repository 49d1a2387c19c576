// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import type { HitTarget } from "../page/locate-target.ts";
import type { ToolStep } from "./tool-step.ts";
import { writeIntoField } from "./write-into-field.ts";

it.each([
  ["input", "none", 0, true], ["input", "none", 1, true], ["input", "14:00", 0, false], ["textarea", "None", 0, false],
])("writes into an %s that holds the words %j %s times: %s", async (tagName, replaces, count, isWritten) => {
  const agent = createDockedBrowserAgent();
  const typed = vi.fn(async () => true);
  Object.assign(agent, {
    sendNativeTrustedClick: async () => true, sendNativeTrustedText: typed,
    execScriptInPage: async (script: string) => ({ ok: true, value: script.includes("selectWords") ? count : null }),
  });
  const step = { agent, action: { tool: "type", replaces }, signal: new AbortController().signal } as unknown as ToolStep;
  const answer = await writeIntoField(step, { label: "Lamp", tagName, inputType: "text", x: 1, y: 1, frame: [] } as HitTarget, "Desk lamp");
  expect([answer === true, typed.mock.calls.length]).toEqual([isWritten, isWritten ? 1 : 0]);
});
