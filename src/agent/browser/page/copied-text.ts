import { createId } from "#common/ids.ts";
import { siteOfKey } from "#common/services/named-services.ts";
import { actionFlag, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { isUnder, routeOf } from "../navigation-guards/page-route.ts";
import { noteForAgent } from "../tabs/agent-news.ts";
import { isAgentsPage } from "../tabs/front-tab.ts";

export interface CopiedText {
  text: string;
  /** The page that it was copied in. */
  url: string;
}

/** By partition: each company's pages have a clipboard of their own. The model never gets to see what is in it. */
const copies = new Map<string, CopiedText>();

/** Keeps what is copied in a page, as by a portal's Copy button, and notes where it is a key. */
export function followCopies(agent: DockedBrowserAgent, page: DockedWebviewElement): void {
  page.addEventListener("copied", ({ detail: { text } }) => {
    copies.set(partitionOf(page), { text, url: page.getURL() });
    const site = siteOfKey(text.trim());
    if (!site) return;
    agent.recordCapturedApiKeyHandle({ label: `${page.getTitle()} (${site})` });
    keepKey(agent, page, text.trim(), site).catch(() => {});
  });
}

/**
 * What the agent copies at a provider goes into the vault: from there it reaches a project's files as well. Any other page
 * could slip a key of its own in, and what the owner copies for himself is his.
 */
async function keepKey(agent: DockedBrowserAgent, page: DockedWebviewElement, key: string, site: string): Promise<void> {
  const { host = "", origin: url = "" } = routeOf(page.getURL()) ?? {};
  if (!isAgentsPage(agent, page) || !isUnder(host, site) || !/^\S{16,}$/.test(key)) return;
  const { companyName, projectName } = agent.getActiveProjectIdentityLock();
  // The end tells two keys of one provider apart, as its own list does.
  const siteName = `${site} ••••${key.slice(-4)}`;
  const id = createId("vault");
  await agent.saveVaultEntry({
    id, siteName, url, password: key, entryType: "api_key", companyName, projectName, notes: `Copied in "${page.getTitle()}"`,
  });
  agent.logActivity("save_vault", `Saved the copied key "${siteName}" to Encrypted Vault`, { url });
  noteForAgent(agent, `🔑 The key that was copied is in the vault as "${siteName}": [VAULT_SECRET_HANDLE:${id}]`);
}

/** Whether a step types what was copied last, and not a text of its own. */
export function isPaste(action: AgentAction): boolean {
  return actionFlag(action, "fromClipboard") ?? false;
}

/** What a step can paste into the page in front. */
export function copiedText(agent: DockedBrowserAgent): CopiedText | undefined {
  // What is copied in real Chrome stays there.
  const page = agent.viewMode === "chrome" ? null : agent.getActiveWebview();
  return page ? copies.get(partitionOf(page)) : undefined;
}

export function isCopiedKey({ text }: CopiedText): boolean {
  return siteOfKey(text.trim()) !== "";
}

function partitionOf(page: DockedWebviewElement): string {
  return page.getAttribute("partition") ?? "";
}
