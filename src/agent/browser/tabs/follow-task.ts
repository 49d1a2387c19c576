import { chatStore } from "#conversation/session/chat-store.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { isAgentAtWork } from "./front-tab.ts";
import type { TaskTabs } from "./tabs-contract.ts";

export function newTaskTabs(): TaskTabs {
  return { news: [], companyId: "", ids: [], listed: [], hasShownScreen: false, leftForVideo: "" };
}

/**
 * Once the agent has no more to do, or the owner takes control, the tab that he looks at is the one in front for both.
 * Gives back what ends that.
 */
export function followTask(agent: DockedBrowserAgent): () => void {
  const joinOwner = () => {
    const { ownersTabId } = agent;
    if (!ownersTabId || isAgentAtWork(agent)) return;
    void agent.switchTab(ownersTabId, { userInitiated: true });
    if (agent.controlMode === "user") agent.markTabUserProtected(ownersTabId, true);
  };
  let busySessionId = chatStore.getState().busySessionId;
  const stops = [
    agent.subscribe(joinOwner),
    chatStore.subscribe((chats) => {
      if (chats.busySessionId === busySessionId) return;
      busySessionId = chats.busySessionId;
      agent.forgetTaskTabs();
      // One that a stopped task has left would go with the next one's first request, as "the page now".
      agent.takePendingPicture();
      joinOwner();
    }),
  ];
  return () => stops.forEach((stop) => stop());
}
