// @vitest-environment happy-dom
import { expect, it, vi } from "vitest";
import type { AgentAction } from "#conversation/protocol/agent-action.ts";
import type { ViewMode } from "../core/contract.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { readInBackground } from "./browser-route.ts";

/** Into his own Chrome, the agent goes only as the owner wants it. */
vi.mock("#models/clients/ask-reviewer.ts", () => ({ askReviewer: async () => ({ ok: true, text: '{"asked": true}' }) }));

const url = "https://shop.example/";

// The last column lists the places in the order they are called, so a detour too many or one left
// out fails the row. In the second row the way back is asked for and declined, and the step then
// navigates without showing the dock.
it.each<[string, ViewMode, AgentAction, string[]]>([
  ["the docked browser, on screen", "compact", { tool: "navigate", url }, ["show the dock", "navigate"]],
  ["real Chrome, which the dock would cover", "chrome", { tool: "navigate", url }, ["ask for the way back", "navigate"]],
  ["back in the docked browser", "chrome", { tool: "navigate", url, browser: "docked" }, ["leave Chrome", "show the dock", "navigate"]],
  ["real Chrome, as the step says", "compact", { tool: "navigate", url, targetBrowser: "chrome" }, ["open Chrome"]],
  ["no browser on screen", "closed", { tool: "navigate", url, browserMode: "headless" }, ["read in the background"]],
])("goes to %s", async (_, viewMode, action, way) => {
  const agent = createDockedBrowserAgent();
  agent.viewMode = viewMode;
  const went: string[] = [];
  // The place is noted when the stub is called, not when it is made, so `went` keeps the true
  // order.
  const go = <Value>(place: string, value: Value) => async () => {
    went.push(place);
    return value;
  };
  Object.assign(agent, {
    shouldUseHeadlessBrowser: ({ browserMode }: AgentAction) => browserMode === "headless",
    runHeadlessBrowser: go("read in the background", { snapshot: "page", isOpened: true }),
    ensureScreenVisible: go("show the dock", undefined),
    navigateToUrl: go("navigate", { ok: true }),
    escalateToRealChromeSession: go("open Chrome", "page"),
    maybeReturnFromChromeToDockedForTarget: go("ask for the way back", { returnedFromChrome: false }),
    detachToDockedKeepingRealChrome: vi.fn(async () => {
      went.push("leave Chrome");
      // The view mode has to change here as well, since the rest of the step goes by it: this row
      // expects the dock to be shown, which the row that stays in Chrome doesn't.
      agent.viewMode = "compact";
    }),
    readPageSnapshot: async () => "page",
  });
  // Each way ends in a stub that yields "page", so the text shows that its result has reached the
  // model.
  expect(await agent.executeAction(action)).toContain("page");
  expect(went).toEqual(way);
  // The address counts as visited by whichever way it was reached, also in the background or in
  // real Chrome.
  expect([...agent.taskMemory.sessionVisitedUrls]).toContain(url);
});

// "Node.js" could be read as a host name. For the tool `search` the words must go into a search
// address instead of being opened.
it("searches in the background also for what looks like an address", async () => {
  const agent = createDockedBrowserAgent();
  agent.runHeadlessBrowser = vi.fn(async () => ({ usedHeadless: true, escalatedToFull: false, snapshot: "page", isOpened: true }));
  const { signal } = new AbortController();
  await readInBackground({ agent, action: { tool: "search", query: "Node.js" }, signal });
  // The pattern wants the query at the very end of the address, and the signal must be the
  // caller's own, so that aborting the step reaches the background read.
  expect(agent.runHeadlessBrowser).toHaveBeenCalledWith(expect.stringMatching(/\?q=Node\.js$/), signal);
});
