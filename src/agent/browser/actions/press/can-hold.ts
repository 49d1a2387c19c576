import { actionText } from "#conversation/protocol/agent-action.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { webContentsIdOf } from "../../page/script-methods.ts";
import { activeRealChromeTab, chromeTabsMeantBy } from "../../real-chrome/chrome-mirror.ts";
import type { ToolStep } from "../tool-step.ts";

/** Whether the studio can keep the page in front from sending anything before somebody has looked at it. */
export function canHoldSending(agent: DockedBrowserAgent): boolean {
  return canHoldPages() && pageInFront(agent) !== null;
}

export function canHoldPages(): boolean {
  return Boolean(getShellBridge()?.pageHoldSending);
}

/** As the host numbers it, in the docked browser or the owner's own Chrome. Null where there is none. */
export function pageInFront(agent: DockedBrowserAgent): number | null {
  return agent.viewMode === "chrome" ? (activeRealChromeTab(agent)?.webContentsId ?? null) : webContentsIdOf(agent.getActiveWebview());
}

/** The page in front, or the one that the step closes. */
export function pageLeftBy({ agent, action }: ToolStep): number | null {
  const closed = action.tool === "close_tab" ? actionText(action, "target", "tabId", "url", "query", "text") : "";
  const [chromeTab] = agent.viewMode === "chrome" ? chromeTabsMeantBy(agent, closed) : [];
  if (chromeTab) return chromeTab.webContentsId;
  const tab = closed && agent.findTabByQueryOrId(closed);
  return tab ? webContentsIdOf(agent.tabWebviews.get(tab.id) ?? null) : pageInFront(agent);
}
