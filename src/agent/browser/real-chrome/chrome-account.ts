import { hasSameAccounts } from "#common/net/public-site.ts";
import { isLocalOrInternalUrl } from "../accounts/account-addresses.ts";
import { isProjectOpen } from "../accounts/active-workspace.ts";
import { isolatedPartitionForAccount, normalizeAccountEmail } from "../accounts/account-email.ts";
import { avoidsAccount, extractExpectedAccountEmails } from "../accounts/expected-accounts.ts";
import { loadAccountPartitionState } from "../accounts/map/account-map.ts";
import { findLastChromeAccount, ownersWishes, savedLoginsFor } from "../accounts/owners-accounts.ts";
import { isolatedPrefix } from "../accounts/partition-names.ts";
import { isPlaceholderEmail } from "../vault/placeholder-email.ts";
import type { WritableAgent } from "../core/contract.ts";
import type { RealChromeFields, RealChromeMethods } from "./real-chrome-contract.ts";

type ChromeAccountMethods = Pick<RealChromeMethods, "rememberChromeAccountForTab" | "resolvePreferredChromeAccountEmail">;

/** Which account's browser profile real Chrome opens a page in. */
export function makeChromeAccountMethods(agent: WritableAgent<RealChromeFields>): ChromeAccountMethods {
  const findActiveTab = () => agent.tabs.find(({ id }) => id === agent.activeTabId);

  return {
    rememberChromeAccountForTab(text, givenPartition) {
      const email = normalizeAccountEmail(text);
      if (!email) return;
      agent.lastChromeAccountEmail = email;
      agent.lastChromeCompanyId = isProjectOpen(agent) ? agent.getWorkspacePartitionForActiveCompany().companyEntityId : "";
      const tab = findActiveTab();
      const partition = givenPartition ?? tab?.partition ?? "";
      if (partition.startsWith(isolatedPrefix)) agent.accountEmailByPartition.set(partition, email);
      if (tab && !tab.expectedAccount) agent.updateTabAccountMetadata(tab.id, { expectedAccount: email });
    },

    resolvePreferredChromeAccountEmail(explicit = "", givenPartition, address) {
      const tab = findActiveTab();
      const currentUrl = address || tab?.url || agent.currentUrl;
      const partition = givenPartition ?? tab?.partition ?? "";
      const said = ownersWishes(agent, agent.lastUserPromptText);
      const wishes = { ...said, ...savedLoginsFor(agent, currentUrl) };
      const wanted = currentUrl && !isLocalOrInternalUrl(currentUrl) ? extractExpectedAccountEmails(wishes) : [];
      const last = findLastChromeAccount(agent);
      // Of several that are saved, that one is signed in there.
      const isLastMeant = extractExpectedAccountEmails(said).length === 0 && wanted.includes(last);
      // What is saved for one site says nothing about the next.
      const isOfTab = !tab?.isExpectedHere || hasSameAccounts(tab.url, currentUrl);
      const mayUse = (email = "") => email !== "" && !avoidsAccount(wishes, email);
      const account = [
        // Some models write down the address of the tool's example.
        isPlaceholderEmail(explicit) ? "" : normalizeAccountEmail(explicit),
        // The tab may have been opened before he said so.
        wishes.explicitExpectedAccount,
        isOfTab ? normalizeAccountEmail(tab?.expectedAccount) : "",
        isLastMeant ? last : wanted[0],
        tab?.accountMatchStatus === "mismatch" ? "" : normalizeAccountEmail(tab?.signedInAccount),
        normalizeAccountEmail(agent.accountEmailByPartition.get(partition)),
      ].find(mayUse);
      if (account) return account;

      // A partition made for one account is no other's.
      if (last && partition.startsWith(isolatedPrefix) && partition !== partitionOf(last)) return "";
      const named = extractExpectedAccountEmails(wishes);
      return (named.length === 1 && named[0]) || (mayUse(last) ? normalizeAccountEmail(last) : "");
    },
  };
}

function partitionOf(email: string): string {
  return loadAccountPartitionState().emailToPartition[email]?.partition ?? isolatedPartitionForAccount(email);
}
