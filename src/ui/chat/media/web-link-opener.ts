import type { MouseEvent } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { laterAgent } from "../../kit/later-agent.ts";

/** For clicks on links: opens the page in the docked browser where there is one, else the link goes its own way. */
export function openWebLink(address: string, event: MouseEvent): void {
  const wantsWindow = event.ctrlKey || event.metaKey || event.shiftKey || event.button !== 0;
  if (wantsWindow || !/^https?:\/\//i.test(address) || !getShellBridge()?.dockedViewStatus) return;
  event.preventDefault();
  void laterAgent.use((agent) => {
    agent.addTab({ url: address }, { userInitiated: true });
    return agent.ensureScreenVisible({ isUrgent: true });
  });
}
