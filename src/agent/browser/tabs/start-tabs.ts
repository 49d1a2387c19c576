import type { DockedBrowserAgent } from "../core/contract.ts";
import { followTask } from "./follow-task.ts";
import { followScopeLock } from "./guard-links.ts";
import { keepTabs } from "./keep-tabs.ts";
import { restIdlePages } from "./rest-old-pages.ts";

/** Opens the tabs of the last time, and keeps them in line with what the agent and its owner do. Gives back what ends that. */
export function startTabs(agent: DockedBrowserAgent): () => void {
  const stops = [keepTabs(agent), followTask(agent), followScopeLock(agent), restIdlePages(agent)];
  return () => stops.forEach((stop) => stop());
}
