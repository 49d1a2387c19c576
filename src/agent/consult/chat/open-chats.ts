import type { AgentTab, DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { isSignInPage } from "#common/net/sign-in-address.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import { webAiProviders, type WebAiProviderId } from "#settings/web-ai-providers.ts";
import type { WebAiTabInfo } from "../consult-types.ts";
import { chatOfTalk, consultedTabs } from "./consulted-tabs.ts";
import { detectWebAiProvider, findProvider } from "./find-provider.ts";

type Tabs = Pick<DockedBrowserAgent, "tabs" | "activeTabId" | "tabWebviews" | "getWorkspacePartitionForActiveCompany">;
type OpenChat = Extract<WebAiTabInfo, { open: true }>;

/** Which conversation an address shows; "" for one that hasn't begun. */
export function conversationIn(url: string): string {
  return /\/(?:app|c|chat(?:\/s)?)\/[\w-]{6,}/.exec(url)?.[0] ?? "";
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

/** A company's AI chats that are free for a question: the one that this chat has asked before, then the one in front, and those that other chats have asked last. */
export function findOpenChats(agent: Tabs, companyEntityId?: string, sessionId = ""): OpenChat[] {
  const active = companyFor(agent);
  const wanted = companyFor(agent, companyEntityId);
  const isFree = (tab: AgentTab) => (tab.companyEntityId || active) === wanted && !tab.userProtected && !consultedTabs.has(tab.id);
  const chats = agent.tabs.filter(isFree).flatMap((tab): OpenChat[] => {
    const url = liveAddressOf(agent, tab);
    const provider = detectWebAiProvider(url);
    if (!provider || isSignInPage(url)) return [];
    return [{ open: true, tabId: tab.id, url, provider, hasExistingConversationThread: conversationIn(url) !== "" }];
  });
  const rankOf = (chat: OpenChat) => {
    const asker = chatOfTalk(chat);
    return asker && asker === sessionId ? 0 : chat.tabId === agent.activeTabId ? 1 : asker ? 3 : 2;
  };
  return chats.toSorted((one, other) => rankOf(one) - rankOf(other));
}

/**
 * Who gets a question. He is signed in to the chat that he keeps open, and perhaps to no other. "It" is the one that he looks at, else the one that
 * this chat has asked.
 */
export function chatMeant(agent: Tabs & Pick<DockedBrowserAgent, "currentUrl">, siteName: string, { companyEntityId, sessionId }: { companyEntityId?: string | undefined; sessionId?: string | undefined }): WebAiProviderId {
  const named = saysNothing(siteName) ? "" : siteName;
  const chats = findOpenChats(agent, companyEntityId, sessionId);
  const open = chats.find(({ tabId }) => tabId === agent.activeTabId) ?? chats[0];
  return !named && open ? open.provider : findProvider(named, agent.currentUrl);
}

export function getOpenWebAiTabInfo(agent: Tabs, providerHint = "", companyEntityId?: string, sessionId?: string): WebAiTabInfo {
  const chats = findOpenChats(agent, companyEntityId, sessionId);
  const hint = providerHint.trim().toLowerCase() as WebAiProviderId;
  return chats.find(({ provider }) => provider === hint) ?? chats[0] ?? { open: false };
}

function liveAddressOf(agent: Tabs, { id, url }: AgentTab): string {
  const shown = agent.tabWebviews.get(id)?.getURL() ?? "";
  return /^https?:/i.test(shown) ? shown : url;
}
