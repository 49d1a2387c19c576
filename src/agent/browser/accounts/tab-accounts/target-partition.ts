import { hasSameAccounts } from "#common/net/public-site.ts";
import type { AgentTab, DockedBrowserAgent } from "../../core/contract.ts";
import { isAccountSignalExcludedUrl, isLocalOrInternalUrl, isMultiAccountSelectorUrl } from "../account-addresses.ts";
import { accountProfileLabel, normalizeAccountEmail } from "../account-email.ts";
import { tabsOfActiveCompany } from "../company-tabs.ts";
import { extractExpectedAccountEmails } from "../expected-accounts.ts";
import { findKnownPlace, resolvePartitionForAccount } from "../map/choose-partition.ts";
import { ownersWishes, savedLoginsFor } from "../owners-accounts.ts";
import { isolatedPrefix, localPartition } from "../partition-names.ts";
import { rankVaultLoginsForUrl } from "../vault-logins.ts";
import { findAcceptedAccount } from "./accepted-account.ts";
import type { TabAccountMethods } from "./tab-accounts-contract.ts";

export function makeTargetPartition(agent: DockedBrowserAgent): Pick<TabAccountMethods, "getEffectiveTargetPartitionForUrl"> {
  return {
    getEffectiveTargetPartitionForUrl(url, options = {}) {
      const company = agent.getWorkspacePartitionForActiveCompany();
      const explicitPartition = options.partition?.trim();
      if (explicitPartition) {
        const expectedAccount = normalizeAccountEmail(options.expectedAccount);
        const profileLabel = accountProfileLabel(expectedAccount, explicitPartition);
        return { ...company, partition: explicitPartition, expectedAccount, profileLabel };
      }
      if (isLocalOrInternalUrl(url)) return { ...company, partition: localPartition, expectedAccount: "", profileLabel: "" };

      const active = agent.tabs.find(({ id }) => id === agent.activeTabId);
      // A tab of another company or site would bring its sign-ins along.
      const isOfCompany = (active?.companyEntityId || company.companyEntityId) === company.companyEntityId;
      const own = active && isOfCompany && shareSignIns(active.url, url) ? active : undefined;
      const isChooser = isMultiAccountSelectorUrl(url);
      const isInherited = options.inheritActiveTabExpectedAccount !== false && own !== undefined && !isLocalOrInternalUrl(own.url)
        && (!isChooser || own.partition.startsWith(isolatedPrefix));
      const isPromptRead = !options.ignorePromptAccountInference && agent.controlMode === "agent" && !isChooser;
      const saved = isPromptRead ? savedLoginsFor(agent, url) : {};
      const wishes = isPromptRead ? ownersWishes(agent, agent.lastUserPromptText) : {};
      // What the owner says now counts more than what the tab was opened for.
      const isNamed = extractExpectedAccountEmails(wishes).length > 0;
      const accepted = isInherited && !options.expectedAccount ? findAcceptedAccount(own, agent, isNamed) : null;
      if (accepted !== null && own?.partition) {
        return { ...company, partition: own.partition, expectedAccount: accepted, profileLabel: accountProfileLabel(accepted, own.partition) };
      }
      const [email] = extractExpectedAccountEmails({
        ...wishes,
        ...(options.expectedAccount && { explicitExpectedAccount: options.expectedAccount }),
        tabExpectedAccount: isInherited && !isNamed ? own.expectedAccount : "",
        ...saved,
      });
      if (email) {
        const open = options.forceIsolatedAcctPartition ? undefined : findTabOf(agent, email, url);
        if (open) return { ...company, partition: open.partition, expectedAccount: email, profileLabel: accountProfileLabel(email, open.partition) };
        const [login] = rankVaultLoginsForUrl({ ...saved, preferredEmail: email });
        const isSaved = login?.email === email;
        const choice = resolvePartitionForAccount({
          email,
          companyEntityId: company.companyEntityId,
          defaultCompanyPartition: company.partition,
          activeTabs: tabsOfActiveCompany(agent),
          forceIsolatedAcctPartition: options.forceIsolatedAcctPartition,
          preferIsolatedAcctPartition: isSaved && !findKnownPlace(email, company),
          explicitVaultPartition: isSaved ? login.partition : "",
        });
        return { ...company, partition: choice.partition, expectedAccount: choice.email, profileLabel: choice.profileLabel };
      }
      const isSamePlace = own?.partition && own.partition !== localPartition && !options.ignorePromptAccountInference;
      const partition = isSamePlace ? own.partition : company.partition;
      const profileLabel = isSamePlace ? accountProfileLabel(own.signedInAccount, partition) : "";
      return { ...company, partition, expectedAccount: "", profileLabel };
    },
  };
}

/** A page of the site that shows the account already: in any other place, it would have to be signed in again. */
function findTabOf(agent: DockedBrowserAgent, email: string, url: string): AgentTab | undefined {
  return tabsOfActiveCompany(agent).find((tab) => tab.partition !== "" && tab.partition !== localPartition
    && normalizeAccountEmail(tab.signedInAccount) === email && hasSameAccounts(tab.url, url));
}

/** Pages of one site do, and those where people sign in to it. */
function shareSignIns(one: string, other: string): boolean {
  return hasSameAccounts(one, other) || isAccountSignalExcludedUrl(one) || isAccountSignalExcludedUrl(other);
}
