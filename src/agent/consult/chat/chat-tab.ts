import { partitionOfIdentity } from "#agent/browser/accounts/company-partition.ts";
import type { AgentTab, DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { awaitPage } from "#agent/browser/page/await-page.ts";
import { callInTab } from "#agent/browser/page/call-in-tab.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import { chatPartsOf, webAiProviders, type WebAiProviderId } from "#settings/web-ai-providers.ts";
import { workInChatPage, type ChatJob, type ChatJobResult } from "./chat-page.ts";
import { chatOfTalk, consultedTabs } from "./consulted-tabs.ts";
import { detectWebAiProvider } from "./find-provider.ts";
import { findOpenChats } from "./open-chats.ts";

/** A page that hangs must not hold the question up for good. */
const longestJobMs = 10_000;

/** The tab in which a question is put. */
export interface ChatTab {
  id: string;
  page: DockedWebviewElement;
  provider: WebAiProviderId;
}

interface WantedChat {
  provider: WebAiProviderId;
  tabId?: string | undefined;
  companyEntityId?: string | undefined;
  sessionId?: string | undefined;
}

/** False once the tab was closed, or the owner has gone elsewhere in it. */
export function isChatOpen({ page, provider }: ChatTab): boolean {
  return page.isConnected && detectWebAiProvider(page.getURL()) === provider;
}

/** Undefined when the page doesn't answer. Another site's page is left alone. */
export async function runInChat<Job extends ChatJob>(chat: ChatTab, job: Job, prompt = ""): Promise<ChatJobResult<Job> | undefined> {
  if (!isChatOpen(chat)) return undefined;
  const answer = await callInTab(chat.page, workInChatPage<Job>, [job, chatPartsOf(chat.provider), prompt], longestJobMs);
  return answer.ok ? answer.value : undefined;
}

/**
 * Takes the chat that is open and free, else a new one; the pages in front stay there. One in which the owner has begun to
 * write is his, and one that another of the studio's chats has asked is about something else, unless he looks at it. Undefined when no page
 * opens. Whoever is done there gives it back with `leaveChat`.
 */
export async function takeChat(agent: DockedBrowserAgent, { provider, tabId, companyEntityId, sessionId = "" }: WantedChat): Promise<ChatTab | undefined> {
  const open = findOpenChats(agent, companyEntityId, sessionId).filter((chat) => {
    const isOthers = !["", sessionId].includes(chatOfTalk(chat)) && chat.tabId !== agent.activeTabId;
    return !isOthers && (tabId ? chat.tabId === tabId : chat.provider === provider);
  });
  for (const { tabId: id, provider: kind } of open) {
    // Another question may have come here meanwhile.
    if (consultedTabs.has(id)) continue;
    consultedTabs.add(id);
    const chat = await wake(agent, id, kind);
    if (chat && (await runInChat(chat, "look"))?.composer !== "filled") return chat;
    consultedTabs.delete(id);
  }
  const { id } = addTab(agent, provider, companyEntityId);
  consultedTabs.add(id);
  const chat = await wake(agent, id, provider);
  if (!chat) consultedTabs.delete(id);
  return chat;
}

export function leaveChat({ id }: ChatTab): void {
  consultedTabs.delete(id);
}

async function wake(agent: DockedBrowserAgent, id: string, provider: WebAiProviderId): Promise<ChatTab | undefined> {
  if (agent.tabs.some((tab) => tab.id === id && tab.isAsleep)) {
    agent.changeTab(id, { isAsleep: undefined });
    agent.emit();
  }
  // Before the dock was opened once, no tab has a page.
  if (agent.viewMode === "closed" && agent.tabWebviews.size === 0) await agent.ensureScreenVisible({ isUrgent: true });
  const page = await awaitPage(agent, id);
  return page && { id, page, provider };
}

function addTab(agent: DockedBrowserAgent, provider: WebAiProviderId, companyEntityId: string | undefined): AgentTab {
  const { home: url, name: title } = webAiProviders[provider];
  return agent.addTab({ url, title, ...placeOf(agent, companyEntityId) }, { isBehind: true });
}

/** One company's question must not end up in another's account. */
function placeOf(agent: DockedBrowserAgent, companyEntityId: string | undefined): Pick<AgentTab, "partition" | "companyEntityId" | "companyName"> {
  const active = agent.getWorkspacePartitionForActiveCompany();
  const wanted = resolveCompanyWorkspaceIdentity({ companyEntityId: companyEntityId || active.companyEntityId });
  if (wanted.companyEntityId === active.companyEntityId) return active;
  return { partition: partitionOfIdentity(wanted), companyEntityId: wanted.companyEntityId, companyName: wanted.companyDisplayName };
}
