import { consultedTabs } from "#agent/consult/chat/consulted-tabs.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { AgentTab, DockedBrowserAgent } from "../core/contract.ts";
import { callInTab } from "../page/call-in-tab.ts";
import { isAgentAtWork } from "./front-tab.ts";
import { isPageAtWork } from "./page-at-work.ts";
import { scrollPlace } from "./scroll-place.ts";

/** A long research opens page after page, and each takes memory. */
const mostTaskPages = 15;
/** Then nobody works there any more. Once all its tabs sleep, the browser of a company or an account ends. */
const idleMs = 10 * 60_000;
/** Consoles and messengers are left open to come back to, and some sign their owner out when they load anew. */
const idleAtWorkMs = 60 * 60_000;
const lookEveryMs = 60_000;
const scrollLimitMs = 6000;

/**
 * Unloads what the agent has opened for its task and left longest ago. The tabs stay, and load again when somebody turns
 * to them; whatever is at work stays loaded.
 */
export async function restOldPages(agent: DockedBrowserAgent): Promise<void> {
  for (const id of agent.taskTabs.ids.slice(0, -mostTaskPages)) {
    const isOld = () => agent.taskTabs.ids.slice(0, -mostTaskPages).includes(id);
    if ((await agent.checkTabHasDirtyFormState(id)) || !(await restPage(agent, id, isOld))) continue;
    agent.taskTabs.ids = agent.taskTabs.ids.filter((other) => other !== id);
    agent.emit();
  }
}

/** Unloads the pages that nobody has worked in for some time. Gives back what ends that. */
export function restIdlePages(agent: DockedBrowserAgent): () => void {
  const usedAt = new Map<string, number>();
  const isInUse = ({ id, userProtected }: AgentTab) => {
    const isTasks = isAgentAtWork(agent) && agent.taskTabs.ids.includes(id);
    return userProtected || isTasks || [agent.activeTabId, agent.ownersTabId, agent.companionVideoTabId].includes(id);
  };
  const noteUse = () => {
    for (const tab of agent.tabs) if (isInUse(tab) || !usedAt.has(tab.id)) usedAt.set(tab.id, Date.now());
  };
  const isIdle = (id: string) => {
    const tab = agent.tabs.find((other) => other.id === id);
    if (!tab || isInUse(tab)) return false;
    return Date.now() - (usedAt.get(id) ?? 0) >= (agent.isWorkPortalUrl(tab.url) ? idleAtWorkMs : idleMs);
  };
  let lookedAt = Date.now();
  const look = async () => {
    // The computer slept, and nobody could turn to any of them.
    if (Date.now() - lookedAt > 3 * lookEveryMs) usedAt.clear();
    lookedAt = Date.now();
    noteUse();
    for (const { id } of agent.tabs.filter((tab) => agent.tabWebviews.has(tab.id) && isIdle(tab.id))) {
      if (await restPage(agent, id, () => isIdle(id))) agent.emit();
      else usedAt.set(id, Date.now());
    }
  };
  const timer = setInterval(() => void look(), lookEveryMs);
  const stopWatching = agent.subscribe(noteUse);
  return () => {
    clearInterval(timer);
    stopWatching();
  };
}

/** False when the page is at work, or somebody has turned to it meanwhile. */
async function restPage(agent: DockedBrowserAgent, id: string, mayRest: () => boolean): Promise<boolean> {
  const page = agent.tabWebviews.get(id);
  // Only an address leads back to a page.
  if (page && !/^https?:/.test(page.getURL())) return false;
  if (await isPageAtWork(agent, id)) return false;
  const place = page ? await callInTab(page, scrollPlace, [null], scrollLimitMs) : null;
  const isInUse = consultedTabs.has(id) || id === agent.activeTabId || id === agent.ownersTabId;
  if (isInUse || agent.tabWebviews.get(id) !== page || !mayRest()) return false;
  const scrolled = page && place?.ok && place.value ? { url: page.getURL(), top: place.value } : undefined;
  const { openedUrl } = agent.tabs.find((tab) => tab.id === id) ?? {};
  agent.changeTab(id, { isAsleep: true, adopt: undefined, scrolled, ...(openedUrl && { url: openedUrl }) });
  return true;
}

/** Takes the page of a tab that has slept to where it was scrolled. */
export function returnToPlace(agent: DockedBrowserAgent, tabId: string, page: DockedWebviewElement): void {
  const scrolled = agent.tabs.find(({ id }) => id === tabId)?.scrolled;
  if (!scrolled) return;
  const arrived = new AbortController();
  page.addEventListener("did-stop-loading", () => {
    // It begins empty, so that it can be held.
    if (page.getURL() === "about:blank") return;
    arrived.abort();
    agent.changeTab(tabId, { scrolled: undefined });
    if (page.getURL() === scrolled.url) void callInTab(page, scrollPlace, [scrolled.top], scrollLimitMs);
  }, { signal: arrived.signal });
}
