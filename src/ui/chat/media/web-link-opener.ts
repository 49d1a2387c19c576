import type { MouseEvent } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

/** For clicks on links: opens the page in the docked browser where there is one, else the link goes its own way. */
export function openWebLink(address: string, event: MouseEvent): void {
  const wantsWindow = event.ctrlKey || event.metaKey || event.shiftKey || event.button !== 0;
  if (wantsWindow || !/^https?:\/\//i.test(address) || !getShellBridge()?.dockedViewStatus) return;
  event.preventDefault();
  dockedBrowserAgent.addTab({ url: address }, { userInitiated: true });
  void dockedBrowserAgent.ensureScreenVisible({ isUrgent: true });
}
