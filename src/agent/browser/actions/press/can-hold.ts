import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DockedBrowserAgent } from "../../core/contract.ts";
import { webContentsIdOf } from "../../page/script-methods.ts";

/** Whether the studio can keep the page in front from sending anything before somebody has looked at it. */
export function canHoldSending(agent: DockedBrowserAgent): boolean {
  return canHoldPages(agent) && webContentsIdOf(agent.getActiveWebview()) !== null;
}

export function canHoldPages({ viewMode }: DockedBrowserAgent): boolean {
  return viewMode !== "chrome" && Boolean(getShellBridge()?.pageHoldSending);
}
