import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import { siteNamed } from "#common/net/address.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentTab } from "../core/contract.ts";
import { nameOfPage } from "../snapshot/wrap-page-text.ts";

const heading = "Check every tab URL & Signed-In account BEFORE calling switch_tab/open_tab; never touch [🖐️ User-Protected] tabs!";
const longestTitle = 120;
const longestAddress = 300;
/** Of older ones, the site is enough to find them by. */
const mostInFull = 20;

/**
 * The open tabs in one line, each with the account that its page shows; "" without tabs. Every step pays for it, so it holds
 * nothing that no tool takes, and of a tab's company only that it is another than the one at work.
 */
export function formatOpenTabsSummary(tabs: readonly AgentTab[], activeTabId: string, companyId: string): string {
  if (tabs.length === 0) return "";
  const parts = tabs.map((tab, index) => {
    const { id, url, title, companyEntityId, companyName, profileLabel, expectedAccount, userProtected } = tab;
    const isOld = index < tabs.length - mostInFull && id !== activeTabId;
    const marks = [
      companyName && companyEntityId !== companyId && !isBotWorkspaceAppUrl(url) && `[Company: ${companyName}]`,
      profileLabel && `[Profile: ${profileLabel}]`,
      accountMark(tab),
      expectedAccount && `[Expected: ${expectedAccount}]`,
      // The page in front he has handed back, and the steps that waited go on in it.
      userProtected && id !== activeTabId && "[🖐️ User-Protected]",
    ];
    const name = `Tab ${index + 1}${id === activeTabId ? " [ACTIVE]" : ""}: ${isBotWorkspaceAppUrl(url) ? `the app ${quoted(title)}` : isOld ? `${quoted(title)} ${siteNamed(url)}` : describePage(title, url)}`;
    return [name, ...marks.filter(Boolean)].join(" ");
  });
  return `[🗂️ OPEN BROWSER TABS (${tabs.length}) — ${heading}]: ${parts.join(" | ")}`;
}

/** Pages choose both as long as they like, and every step would pay for it. */
export function describePage(title: string, url: string): string {
  const address = url.length > longestAddress ? `${firstCharacters(url, longestAddress)}…` : url;
  return `${quoted(title)} ${address}`;
}

function quoted(title: string): string {
  return `"${escapeOutsideText(firstCharacters(nameOfPage(title), longestTitle) || "Tab")}"`;
}

function accountMark({ signedInAccount, accountMatchStatus }: AgentTab): string {
  if (signedInAccount) return `[Signed-In: ${signedInAccount}${accountMatchStatus === "mismatch" ? " ⚠️ MISMATCH" : ""}]`;
  return accountMatchStatus && accountMatchStatus !== "unknown" ? `[Account: ${accountMatchStatus.toUpperCase()}]` : "";
}
