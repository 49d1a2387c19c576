/*
 * Gives the agent the page as it is now, at once or after a pause. Reading returns the snapshot
 * itself, while waiting goes through the common way of adding the page to a message.
 */
import { pause } from "#common/pause.ts";
import { wantedWait } from "#common/tools/step-timeout.ts";
import { isAppInFront } from "../../snapshot/read-app.ts";
import { withPage, type ToolHandler } from "../tool-step.ts";

const usualWaitMs = 3500;
const longestWaitMs = 60_000;

export const readPage: ToolHandler = async ({ agent, action, signal }) => {
  // An app in front can be read too, even where no page is open.
  if (!agent.getActiveWebview() && agent.viewMode !== "chrome" && !isAppInFront(agent)) return "⚠️ No page is open. Navigate to an address first.";
  const snapshot = await agent.readPageSnapshot();
  signal.throwIfAborted();
  agent.logActivity(action.tool, `Read ${agent.currentTitle || agent.currentUrl}`);
  return snapshot;
};

export const wait: ToolHandler = async (step) => {
  const { action, signal } = step;
  // Without a wish it is 3.5 s, and a wish of 90,000 ms is cut to 60,000.
  const waitMs = Math.min(wantedWait(action.waitMs, usualWaitMs), longestWaitMs);
  // An abort ends the pause early, and its rejection is swallowed here.
  await pause(waitMs, signal).catch(() => {});
  // Rounded to tenths of a second: 3500 ms gives 35, and then "3.5 s".
  return withPage(step, `✅ Waited ${Math.round(waitMs / 100) / 10} s.`);
};
