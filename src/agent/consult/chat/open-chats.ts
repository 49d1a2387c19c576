import type { AgentTab, DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { webAiProviders, type WebAiProviderId } from "#settings/web-ai-providers.ts";
import type { WebAiTabInfo } from "../consult-types.ts";
import { isSignInAddress } from "./blocked-tab.ts";
import { consultedTabs } from "./consulted-tabs.ts";
import { detectWebAiProvider } from "./find-provider.ts";

type Tabs = Pick<DockedBrowserAgent, "tabs" | "activeTabId" | "tabWebviews" | "getWorkspacePartitionForActiveCompany">;
type OpenChat = Extract<WebAiTabInfo, { open: true }>;

/** Which conversation an address shows; "" for one that hasn't begun. */
export function conversationIn(url: string): string {
  return /\/(?:app|c|chat)\/[\w-]{6,}/.exec(url)?.[0] ?? "";
}

/** Whether nothing was asked in a chat yet. Where the account stands in the address, it comes first. */
export function isNewConversation(url: string, provider: WebAiProviderId): boolean {
  return parseWebAddress(url)?.pathname.endsWith(new URL(webAiProviders[provider].home).pathname) ?? false;
}

/** Without a company it is the one at work. */
export function companyFor(agent: Pick<Tabs, "getWorkspacePartitionForActiveCompany">, companyEntityId = ""): string {
  const { companyEntityId: active } = agent.getWorkspacePartitionForActiveCompany();
  return companyEntityId ? resolveCompanyWorkspaceIdentity({ companyEntityId }).companyEntityId : active;
}

/** A company's chats that are free for a question, the one in front first. */
export function findOpenChats(agent: Tabs, companyEntityId?: string): OpenChat[] {
  const active = companyFor(agent);
  const wanted = companyFor(agent, companyEntityId);
  const isFree = (tab: AgentTab) => (tab.companyEntityId || active) === wanted && !tab.userProtected && !consultedTabs.has(tab.id);
  const front = agent.tabs.filter(({ id }) => id === agent.activeTabId);
  const others = agent.tabs.filter(({ id }) => id !== agent.activeTabId);
  return [...front, ...others].filter(isFree).flatMap((tab) => {
    const url = liveAddressOf(agent, tab);
    const provider = detectWebAiProvider(url);
    if (!provider || isSignInAddress(url)) return [];
    return { open: true, tabId: tab.id, url, provider, hasExistingConversationThread: conversationIn(url) !== "" };
  });
}

export function getOpenWebAiTabInfo(agent: Tabs, providerHint = "", companyEntityId?: string): WebAiTabInfo {
  const chats = findOpenChats(agent, companyEntityId);
  const hint = providerHint.trim().toLowerCase() as WebAiProviderId;
  return chats.find(({ provider }) => provider === hint) ?? chats[0] ?? { open: false };
}

function liveAddressOf(agent: Tabs, { id, url }: AgentTab): string {
  const shown = agent.tabWebviews.get(id)?.getURL() ?? "";
  return /^https?:/i.test(shown) ? shown : url;
}
