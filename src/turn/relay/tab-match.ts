import type { AgentTab } from "#agent/browser/core/contract.ts";
import { hostOf, parseWebAddress } from "#common/net/address.ts";

type MatchedTab = Pick<AgentTab, "url" | "signedInAccount" | "expectedAccount">;

/** The open tab that comes closest to an address; never one of another account than the wanted. */
export function findBestTabForUrl<Tab extends MatchedTab>(tabs: readonly Tab[], url: string, account = ""): Tab | undefined {
  const wanted = parseWebAddress(url);
  if (!wanted) return undefined;
  let best: { tab: Tab; score: number } | undefined;
  for (const tab of tabs) {
    const score = pageScore(parseWebAddress(tab.url), wanted) + accountScore(tab, account);
    if (score > (best?.score ?? 0)) best = { tab, score };
  }
  return best?.tab;
}

function pageScore(page: URL | null, wanted: URL): number {
  if (!page || siteOf(page) !== siteOf(wanted)) return -Infinity;
  const isBelow = wanted.pathname !== "/" && page.pathname.startsWith(wanted.pathname);
  return 10 + (page.origin === wanted.origin ? 5 : 0) + (isBelow ? 6 : 0);
}

function accountScore({ signedInAccount, expectedAccount }: MatchedTab, account: string): number {
  const wanted = plain(account);
  const own = plain(signedInAccount || expectedAccount || "");
  if (!wanted || !own) return 0;
  return own === wanted ? 12 : -Infinity;
}

function siteOf(address: URL): string {
  return hostOf(address).replace(/^www\./, "");
}

function plain(account: string): string {
  return account.trim().toLowerCase();
}
