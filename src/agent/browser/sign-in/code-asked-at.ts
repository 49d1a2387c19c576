import { siteNamed } from "#common/net/address.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import { chatFact } from "#conversation/session/chat-fact.ts";
import type { AgentTab, DockedBrowserAgent } from "../core/contract.ts";

/** The page by which a site has asked the owner for a one-time code, as the chat's turn ended there. */
export const codeAskedAt = chatFact("");

/** The tab that waits for the code. The owner may have fetched it from his mailbox, in another one. */
export function findTabForCode(chatId: string, { tabs, activeTabId, viewMode }: Pick<DockedBrowserAgent, "tabs" | "activeTabId" | "viewMode">): AgentTab | undefined {
  const asked = codeAskedAt.get(chatId);
  if (!asked || viewMode === "chrome") return undefined;
  const ofSite = tabs.filter(({ url }) => hasSameAccounts(url, asked));
  return ofSite.find(({ url }) => url === asked) ?? ofSite.find(({ id }) => id === activeTabId) ?? ofSite[0];
}

/** Why the code doesn't belong into this page: while he fetches it, an advertisement may lead on to another site with such a field. "" where it does. */
export function strangerToCode(chatId: string, address: string): string {
  const asked = codeAskedAt.get(chatId);
  if (!asked || hasSameAccounts(asked, address)) return "";
  return `${siteNamed(asked)} has asked for the code, and the page in front belongs to ${siteNamed(address) || "another site"}. Nothing was typed.`;
}
