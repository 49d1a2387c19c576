import { accountProfileLabel } from "#agent/browser/accounts/account-email.ts";
import { isolatedPrefix } from "#agent/browser/accounts/partition-names.ts";
import type { AgentTab } from "#agent/browser/core/contract.ts";
import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import type { RealChromeTab } from "#common/operations/real-chrome-operations.ts";
import type { Tone } from "../../../kit/tone.ts";

export interface AccountBadge {
  text: string;
  tone: Tone;
  isMismatch: boolean;
  /** The tab has cookies of its own, in which nobody is signed in yet. */
  isEmptyProfile: boolean;
}

/** Whose tab it is; null while nobody knows. */
export function accountBadgeOf(tab: AgentTab): AccountBadge | null {
  const text = tab.signedInAccount || tab.profileLabel;
  if (!text) return null;
  const isMismatch = tab.accountMatchStatus === "mismatch";
  const isIsolated = tab.partition.startsWith(isolatedPrefix);
  const tone = isMismatch ? "failed" : tab.signedInAccount ? "done" : isIsolated ? "running" : "neutral";
  return { text, tone, isMismatch, isEmptyProfile: isIsolated && !tab.signedInAccount };
}

/** Gives a tab's company, where several tell the tabs apart. An app shows what the open project has, whichever it was opened in. */
export function companySigns(tabs: readonly AgentTab[]): (tab: AgentTab) => string | undefined {
  const companyOf = ({ url, companyName }: AgentTab) => (isBotWorkspaceAppUrl(url) ? undefined : companyName);
  return new Set(tabs.map(companyOf).filter(Boolean)).size > 1 ? companyOf : () => undefined;
}

export function describeTab(tab: AgentTab): string {
  const { url, signedInAccount, profileLabel, companyName, userProtected } = tab;
  return [
    tab.title || "Tab",
    url,
    signedInAccount ? `Signed in as ${signedInAccount}` : profileLabel && `Has the sign-ins of ${profileLabel}`,
    describeMismatch(tab),
    companyName && `For ${companyName}`,
    userProtected && "✋ You have worked here: the agent neither closes it nor uses it for something else",
  ].filter(Boolean).join("\n");
}

/** What is wrong with the account of a tab; "" when nothing is. */
export function describeMismatch({ accountMatchStatus, mismatchReason, signedInAccount, expectedAccount }: AgentTab): string {
  if (accountMatchStatus !== "mismatch") return "";
  return mismatchReason || `Signed into "${signedInAccount || "different account"}" instead of "${expectedAccount || "expected profile"}".`;
}

export function describeChromeTab({ title, url, accountEmail }: RealChromeTab): string {
  return `${title}\n${url}\nAccount Profile: ${accountEmail || "Default Chrome"}`;
}

export function chromeBadgeOf(tab: RealChromeTab): AccountBadge {
  return { text: chromeProfileOf(tab), tone: "neutral", isMismatch: false, isEmptyProfile: false };
}

export function chromeProfileOf({ accountEmail }: RealChromeTab): string {
  return accountProfileLabel(accountEmail) || accountEmail || "Default";
}
