// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import { createDockedBrowserAgent } from "../../core/docked-browser-agent.ts";
import type { ToolStep } from "../tool-step.ts";
import { scroll } from "./scroll.ts";

// The second value is the direction that should come out, and "" stands for a refusal. "right" is
// refused as much as a word that names no direction.
it.each([
  ["", "down"], ["Page Down", "down"], ["UP ", "up"], ["to_the_top", "top"], ["end of page", "bottom"], ["right", ""], ["Prices", ""],
])("scrolls %j as %j, and says so", async (direction, done) => {
  const agent = createDockedBrowserAgent();
  const run = vi.fn(async () => ({ ok: true, value: true }));
  // The page claims at once that it has moved, so the loop over the frames ends with its first
  // call and the wheel is never tried.
  Object.assign(agent, { execScriptInPage: run, waitForNetworkAndDomIdle: async () => {}, readPageSnapshot: async () => "" });
  const answer = await scroll({ agent, action: { tool: "scroll", direction }, signal: new AbortController().signal } as unknown as ToolStep);
  expect(JSON.stringify(answer)).toContain(done ? `✅ Scrolled ${done}.` : "Nothing was scrolled");
  // A refused direction must not reach the page at all.
  expect(run).toHaveBeenCalledTimes(done ? 1 : 0);
});
