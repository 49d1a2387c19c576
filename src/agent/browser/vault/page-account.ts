import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { savedForPage } from "#common/vault/entry-choice.ts";
import type { ProjectIdentityLock } from "../core/contract.ts";
import { isPlaceholderEmail } from "./placeholder-email.ts";

type CompanyNames = Pick<ProjectIdentityLock, "companyName" | "projectName" | "otherCompanyNames">;

/** The sign-in that the agent would use on a page. The entries are the company's, its own first. */
export function findPageAccount(entries: readonly VaultEntry[], url: string): VaultEntry | undefined {
  return findPageAccounts(entries, url)[0];
}

export function findPageAccounts(entries: readonly VaultEntry[], url: string): VaultEntry[] {
  return savedForPage(entries.filter(isUsableLogin), url);
}

/** Those that speak of the company at work before those of all companies. */
export function companysFirst(entries: readonly VaultEntry[], names: CompanyNames): VaultEntry[] {
  const scores = new Map(entries.map((entry) => [entry, scoreFor(entry, names)]));
  return entries.toSorted((one, other) => (scores.get(other) ?? 0) - (scores.get(one) ?? 0));
}

/** The one that speaks more of the company at work than all others do. */
export function findCompanysOwn(entries: readonly VaultEntry[], names: CompanyNames): VaultEntry | undefined {
  const [first, second] = companysFirst(entries, names);
  return first && second && scoreFor(first, names) === scoreFor(second, names) ? undefined : first;
}

function scoreFor({ siteName, companyName = "", projectName = "", notes }: VaultEntry, names: CompanyNames): number {
  const text = [siteName, companyName, projectName, notes].join(" ").toLowerCase();
  const own = [names.companyName, names.projectName].map((name) => name.trim().toLowerCase());
  // "Acme Labs" speaks of no company that is called "Acme".
  const rest = own.filter(Boolean).reduce((left, name) => left.replaceAll(name, " "), text);
  const isOthers = names.otherCompanyNames.some((name) => name.trim() !== "" && rest.includes(name.trim().toLowerCase()));
  const [isCompanys, isProjects] = own.map((name) => name !== "" && text.includes(name));
  return (isCompanys ? 100 : 0) + (isProjects ? 90 : 0) - (isOthers ? 120 : 0);
}

function isUsableLogin(entry: VaultEntry): boolean {
  const { entryType = "login", username, hasPassword, url } = entry;
  // The owner tries out an app of his own as "ana@example.com".
  const isNobody = username.trim() === "" || (isPlaceholderEmail(username) && !isLocalServerUrl(url));
  return entryType === "login" && !isNobody && hasPassword && isWorking(entry);
}

/** No site has refused it since it was saved. */
export function isWorking({ authStatus, needsPasswordUpdate }: VaultEntry): boolean {
  return authStatus !== "needs_update" && !needsPasswordUpdate;
}
