import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentTab } from "../core/contract.ts";

const heading = "Check every tab URL & Signed-In account BEFORE calling switch_tab/open_tab; never touch [🖐️ User-Protected] tabs!";

/** The open tabs in one line, each with the account that its page shows; "" without tabs. */
export function formatOpenTabsSummary(tabs: readonly AgentTab[], activeTabId: string): string {
  if (tabs.length === 0) return "";
  const parts = tabs.map((tab, index) => {
    const { id, url, title, partition, profileLabel, expectedAccount, userProtected } = tab;
    const marks = [
      partition && `[Partition: ${partition}]`,
      profileLabel && `[Profile: ${profileLabel}]`,
      accountMark(tab),
      expectedAccount && `[Expected: ${expectedAccount}]`,
      userProtected && "[🖐️ User-Protected]",
    ];
    const name = `Tab ${index + 1}${id === activeTabId ? " [ACTIVE]" : ""} (${id}): "${escapeOutsideText(title || "Tab")}" ${url}`;
    return [name, ...marks.filter(Boolean)].join(" ");
  });
  return `[🗂️ OPEN BROWSER TABS (${tabs.length}) — ${heading}]: ${parts.join(" | ")}`;
}

function accountMark({ signedInAccount, accountMatchStatus }: AgentTab): string {
  if (signedInAccount) return `[Signed-In: ${signedInAccount}${accountMatchStatus === "mismatch" ? " ⚠️ MISMATCH" : ""}]`;
  return accountMatchStatus ? `[Account: ${accountMatchStatus.toUpperCase()}]` : "";
}
