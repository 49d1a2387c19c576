import type { DockedBrowserAgent } from "../core/contract.ts";

/** A long research opens page after page, and each takes memory. */
const mostTaskPages = 15;

/**
 * Unloads what the agent has opened for its task and left longest ago. The tabs stay, and load again when somebody turns
 * to them; whatever holds something typed stays loaded.
 */
export async function restOldPages(agent: DockedBrowserAgent): Promise<void> {
  for (const id of agent.taskTabs.ids.slice(0, -mostTaskPages)) {
    const isInUse = await agent.checkTabHasDirtyFormState(id);
    // Meanwhile the agent or its owner may have turned to it.
    if (isInUse || id === agent.activeTabId || !agent.taskTabs.ids.slice(0, -mostTaskPages).includes(id)) continue;
    agent.tabs = agent.tabs.map((tab) => (tab.id === id ? { ...tab, isAsleep: true } : tab));
    agent.taskTabs.ids = agent.taskTabs.ids.filter((other) => other !== id);
    agent.emit();
  }
}
