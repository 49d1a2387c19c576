import { hasSameAccounts } from "#common/net/public-site.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import type { ProjectIdentityLock } from "../core/contract.ts";
import { isPlaceholderEmail } from "./placeholder-email.ts";

/** The sign-in that the agent would use on a page: the one that speaks most of the company at work. */
export function findPageAccount(entries: readonly VaultEntry[], url: string, lock: ProjectIdentityLock): VaultEntry | undefined {
  const scores = [
    { names: [lock.companyName], points: 100 },
    { names: [lock.projectName], points: 90 },
    { names: lock.otherCompanyNames, points: -120 },
  ];
  const scoreOf = ({ siteName, companyName = "", projectName = "", notes }: VaultEntry) => {
    const text = [siteName, companyName, projectName, notes].join(" ").toLowerCase();
    const isNamed = (name: string) => name.trim() !== "" && text.includes(name.trim().toLowerCase());
    return scores.reduce((sum, { names, points }) => sum + (names.some(isNamed) ? points : 0), 0);
  };
  return entries
    .filter((entry) => isUsableLogin(entry) && hasSameAccounts(entry.url, url))
    .toSorted((one, other) => scoreOf(other) - scoreOf(one))[0];
}

function isUsableLogin({ entryType = "login", username, hasPassword, authStatus, needsPasswordUpdate }: VaultEntry): boolean {
  return entryType === "login" && username.trim() !== "" && !isPlaceholderEmail(username)
    && hasPassword && authStatus !== "needs_update" && !needsPasswordUpdate;
}
