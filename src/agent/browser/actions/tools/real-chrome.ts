/*
 * Moves the work between the docked browser and real Chrome, and handles the tabs of the latter.
 * The first three handlers are tools by themselves. The last two are helpers for the general tab
 * tools while real Chrome is in front, and their null means "not one of mine", upon which the
 * caller looks among the docked tabs.
 */
import { actionText } from "#conversation/protocol/agent-action.ts";
import { chromeTabsMeantBy } from "../../real-chrome/chrome-mirror.ts";
import { withPage, type ToolHandler, type ToolStep } from "../tool-step.ts";
import { wantedAddress } from "../guards/wanted-address.ts";
import { navigate } from "./navigate.ts";

export const openRealChrome: ToolHandler = async ({ agent, action, signal }) => {
  // Without an address of its own, the page in front is taken along.
  const url = wantedAddress(action) || agent.currentUrl;
  signal.throwIfAborted();
  const page = await agent.escalateToRealChromeSession({
    url,
    reason: actionText(action, "reason") || "Opened as the task asks",
    accountEmail: actionText(action, "accountEmail"),
    signal,
  });
  // Nothing returned means that real Chrome didn't open; the reason is then read from the agent.
  return page ?? `❌ Real Chrome could not be opened: ${agent.realChromeProblem} Go on in the docked browser.`;
};

export const returnToDockedBrowser: ToolHandler = async (step) => {
  const { agent, action, signal } = step;
  if (agent.viewMode !== "chrome") return withPage(step, "ℹ️ The docked browser is in front already.");
  signal.throwIfAborted();
  await agent.detachToDockedKeepingRealChrome();
  await agent.waitForNetworkAndDomIdle();
  agent.logActivity(action.tool, `Returned from real Chrome to ${agent.currentTitle || agent.currentUrl}`);
  return withPage(step, `✅ Back in the docked browser, on ${agent.currentUrl}. Real Chrome stays open.`);
};

/** Brings the page to the owner's eyes, or another one. */
export const openHeadedBrowser: ToolHandler = async (step) => {
  const { agent, action, signal } = step;
  const url = wantedAddress(action);
  signal.throwIfAborted();
  // The return to the docked browser is judged by the address that will be shown, so it has to
  // come before the navigation.
  await agent.maybeReturnFromChromeToDockedForTarget(url || agent.currentUrl, action.tool);
  await agent.ensureScreenVisible({ isUrgent: true });
  // The navigation waits and reads the page itself, and its answer, failures included, is the
  // answer here too.
  if (url) return navigate(step);
  await agent.waitForNetworkAndDomIdle();
  return withPage(step, `✅ The owner sees ${agent.currentUrl || "an empty tab"} now.`);
};

/** `close_tab` while real Chrome is in front: its front tab, unless another is named. Null where none of its tabs is meant. */
export async function closeRealChromeTab(step: ToolStep, wanted: string): Promise<string | null> {
  const { agent, action } = step;
  // Without a name this is the front tab, or nothing if no tab has the active id.
  const meant = wanted ? chromeTabsMeantBy(agent, wanted) : agent.realChromeTabs.filter(({ targetId }) => targetId === agent.realChromeActiveTargetId);
  const [tab] = meant;
  if (!tab && wanted) return null;
  // Several tabs with the very same address are no doubt: the first is closed. Two matches with
  // different addresses close nothing, and both are listed.
  if (meant.some(({ url }) => url !== tab?.url)) return `⚠️ Nothing was closed: "${wanted}" can be several tabs of real Chrome. Name one by its whole address: ${meant.map(({ url }) => url).join(", ")}`;
  // Reached without a tab only if none was named and none is in front; otherwise the closing
  // itself was refused.
  if (!tab || !(await agent.closeRealChromeTab(tab.targetId, tab.profileKey))) return "⚠️ This tab is closed already.";
  agent.logActivity(action.tool, `Closed ${tab.title || tab.url}`, { url: tab.url });
  await agent.waitForNetworkAndDomIdle();
  return withPage(step, "✅ Closed the tab.");
}

/** `switch_tab` while real Chrome is in front; null where none of its tabs is meant. */
export async function switchRealChromeTab(step: ToolStep, wanted: string): Promise<string | null> {
  const { agent, action } = step;
  const [tab] = chromeTabsMeantBy(agent, wanted);
  // A tab that can't be brought to the front gives null as well, so the caller goes on with the
  // docked tabs.
  if (!tab || !(await agent.activateRealChromeTab(tab.targetId, tab.profileKey))) return null;
  await agent.waitForNetworkAndDomIdle();
  agent.logActivity(action.tool, `Switched to ${agent.currentTitle || agent.currentUrl}`);
  return withPage(step, `✅ Switched to ${agent.currentUrl}`);
}
