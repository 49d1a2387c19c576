import { findKeyIssuer } from "#common/guards/secrets/key-issuers.ts";
import { actionFlag, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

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
    const issuer = findKeyIssuer(text.trim());
    if (issuer) agent.recordCapturedApiKeyHandle({ label: `${page.getTitle()} (${issuer.site})` });
  });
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
  return findKeyIssuer(text.trim()) !== undefined;
}

function partitionOf(page: DockedWebviewElement): string {
  return page.getAttribute("partition") ?? "";
}
