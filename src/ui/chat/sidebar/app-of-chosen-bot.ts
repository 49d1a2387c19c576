import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { isAgentAtWork } from "#agent/browser/tabs/front-tab.ts";
import { botIdInAddress } from "#bots/apps/app-address.ts";
import { botManager } from "#bots/manager/bot-manager.ts";

/** The tab that has come with the bot chosen last. The owner hasn't asked for it, and tidies none away. */
let tabOfChoice = "";

/** Shows the chosen bot's app, in place of the one that came with the bot before. */
export async function showAppOfChosen(botId: string, isInSight: boolean): Promise<void> {
  const known = new Set(agent.tabs.map(({ id }) => id));
  await botManager.openBotWorkspaceUi(botId, { openInDockedBrowser: isInSight });
  const shown = agent.tabs.find(({ url }) => botIdInAddress(url) === botId);
  if (!shown || shown.id === tabOfChoice) return;
  const earlier = tabOfChoice;
  tabOfChoice = known.has(shown.id) ? "" : shown.id;
  if (await isIdle(earlier)) void agent.closeTab(earlier);
}

/** He has neither gone on from there to another page nor written something, and no task is at work in it. */
async function isIdle(tabId: string): Promise<boolean> {
  const tab = agent.tabs.find(({ id }) => id === tabId);
  const isAtWork = tabId === agent.activeTabId && isAgentAtWork(agent);
  return tab !== undefined && botIdInAddress(tab.url) !== "" && !isAtWork && !(await agent.checkTabHasDirtyFormState(tabId));
}
