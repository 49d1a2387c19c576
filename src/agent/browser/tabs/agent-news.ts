import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

/** Told with the agent's next step, if it is in the middle of a task. */
export function noteForAgent(agent: DockedBrowserAgent, text: string, isPageChanged = false): void {
  if (!agent.isAgentActing && chatStore.getState().busySessionId === null) return;
  agent.taskTabs.news = [...agent.taskTabs.news, { text, isPageChanged }];
}

/** What has befallen the tabs since the agent was told last, such as a download, each in one line. */
export function takeNews({ taskTabs }: DockedBrowserAgent): string[] {
  const news = taskTabs.news.map(({ text }) => escapeOutsideText(text));
  taskTabs.news = [];
  return news;
}
