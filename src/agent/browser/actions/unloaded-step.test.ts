// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";

vi.mock("./run-action.ts", () => {
  throw new Error("gone");
});

it("answers also where the program's own files can't be loaded any more", async () => {
  const agent = createDockedBrowserAgent();
  expect(await agent.executeAction({ tool: "read_page" })).toMatch(/^❌ Action error \(read_page\): ./);
  expect(agent.isAgentActing).toBe(false);
});
