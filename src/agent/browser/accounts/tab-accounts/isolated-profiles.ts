/*
 * Opens a page in a tab whose cookies belong to one account, and settles a tab's mismatch when the
 * owner keeps the account it shows. Both opening methods take the same path: the account seen now
 * is claimed for its partition, a partition is chosen for the wanted account, and the address is
 * opened there in a new tab. One returns a message for the agent with the state of the page, the
 * other the name of the partition. The agent's tabs are the shared state, changed through the
 * agent's own methods.
 */
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { searchHomeAddress } from "#common/net/web-search.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentTab, DockedBrowserAgent } from "../../core/contract.ts";
import { noteForAgent } from "../../tabs/agent-news.ts";
import { isLocalOrInternalUrl } from "../account-addresses.ts";
import { accountProfileLabel, normalizeAccountEmail } from "../account-email.ts";
import { tabsOfActiveCompany } from "../company-tabs.ts";
import { resolvePartitionForAccount, type AccountPartitionChoice } from "../map/choose-partition.ts";
import { claimPartitionForObservedAccount } from "../map/observed-accounts.ts";
import { isSharedPartition, localPartition } from "../partition-names.ts";
import { rankVaultLoginsForUrl } from "../vault-logins.ts";
import { acceptAccountOf } from "./accepted-account.ts";
import { toAccountNeutralAddress } from "./account-neutral-address.ts";
import type { TabAccountMethods } from "./tab-accounts-contract.ts";

/** An account moves to a tab of its own; the tab that shows another one stays as it is. */
export function makeIsolatedProfileMethods(
  agent: DockedBrowserAgent,
): Pick<TabAccountMethods, "ensureIsolatedProfileTabForAccount" | "openTabInIsolatedProfile" | "dismissTabMismatch"> {
  // The default is evaluated at each call, so a missing id means the tab that is active at that
  // moment.
  const findTab = (tabId = agent.activeTabId) => agent.tabs.find(({ id }) => id === tabId);

  return {
    async ensureIsolatedProfileTabForAccount({ expectedEmail, targetUrl, activeTab }, signal) {
      const unchanged = { switched: false, message: "" };
      const email = normalizeAccountEmail(expectedEmail);
      if (!email || isLocalDevUrl(targetUrl)) return unchanged;
      const { partition: shared } = agent.getWorkspacePartitionForActiveCompany();
      const partition = activeTab?.partition || shared;
      const observed = normalizeAccountEmail(activeTab?.signedInAccount);
      // The page shows somebody else or nobody. Somebody else's claim on this partition is made
      // before one is chosen for the wanted account.
      if (observed !== email) claimFor(observed, partition, activeTab);
      const [login] = rankVaultLoginsForUrl({
        vaultEntries: agent.getCompanyScopedVaultEntries(), currentUrl: targetUrl, preferredEmail: email,
      });
      // Only the best-ranked login is looked at. If it belongs to another address, its partition
      // must not be used for this account, so the explicit choice stays empty.
      const isSaved = login?.email === email;
      const isForeign = observed !== "" && observed !== email;
      // An isolated partition is demanded when the current one is shared, or when it is the
      // workspace's own and already shows another account.
      const choice = choosePartition(email, {
        forceIsolatedAcctPartition: (isForeign && partition === shared) || isSharedPartition(partition),
        preferIsolatedAcctPartition: isSaved,
        explicitVaultPartition: isSaved ? login.partition : "",
      });
      // A new tab in the same partition would have the same cookies and show the same account, so
      // nothing is opened.
      if (!choice.partition || choice.partition === partition) return unchanged;

      const url = toAccountNeutralAddress(targetUrl);
      const opened = await agent.navigateToUrl(url, { openInNewTab: true, ...profileOf(choice, email), signal });
      // Ends the work if it was aborted during the navigation, before anything is logged or a
      // sign-in is tried.
      signal.throwIfAborted();
      // This text comes from a web page, so it is escaped before it goes into a message that the
      // agent reads.
      const shown = escapeOutsideText(activeTab?.signedInAccount || "a different account");
      if (!opened.ok) {
        const said = `⚠️ The page shows "${shown}" instead of "${email}", and it could not be opened for "${email}": ${opened.error}`;
        // A failed opening also gives switched as true, so only the message tells it from a
        // successful one.
        return { switched: true, message: said };
      }
      const name = choice.profileLabel || email;
      const summary = `Opened/switched to isolated profile tab (${name}) [${choice.partition}] while preserving "${observed || partition}"`;
      agent.logActivity("navigate", summary, { url });
      // The page is read here only if the automatic sign-in returns null or undefined; otherwise
      // its own answer ends the message.
      const page = (await agent.maybeAutoLoginAfterNavigation(url, signal)) ?? (await agent.readPageSnapshot());
      const said = `[🔄 SWITCHED TO ISOLATED PROFILE TAB]: Detected "${shown}" on the previous tab instead of expected "${email}". Kept the previous tab intact and opened/switched to an isolated cookie partition (${choice.partition}) for "${email}". Inspect the active tab snapshot (if at Google/SaaS sign-in, use Vault login or ask_user for 1-time 2FA/passkey).`;
      return { switched: true, message: `${said}\n\n${page}` };
    },

    async openTabInIsolatedProfile(tabId, wantedEmail) {
      const tab = findTab(tabId);
      // The address asked for goes first, then the one that the tab was expected to show. With
      // neither, nothing is opened and the result is empty.
      const email = normalizeAccountEmail(wantedEmail) || normalizeAccountEmail(tab?.expectedAccount);
      if (!email) return "";
      const partition = tab?.partition || agent.getWorkspacePartitionForActiveCompany().partition;
      const observed = normalizeAccountEmail(tab?.signedInAccount);
      if (observed !== email && partition !== localPartition) claimFor(observed, partition, tab);
      // Isolation is not forced only where the tab already shows the wanted account in a partition
      // that is not shared.
      const choice = choosePartition(email, { forceIsolatedAcctPartition: observed !== email || isSharedPartition(partition) });
      // The old tab stays open with its account, so its warning is settled before the new tab
      // opens.
      if (tab) agent.dismissTabMismatch(tab.id);
      const address = tab?.url || agent.currentUrl;
      // A local page, or none at all, has no account to show, so the new tab begins at the search
      // page.
      const url = !address || isLocalOrInternalUrl(address) ? searchHomeAddress : toAccountNeutralAddress(address);
      // An agent at work goes along where that concerns its own page.
      const isAgentsPage = !tab || tab.id === agent.activeTabId;
      // It counts as the owner's doing if he has control, or if the tab is not the one in front.
      // The agent is then not told of it in the second case.
      await agent.navigateToUrl(url, {
        openInNewTab: true, userInitiated: agent.controlMode === "user" || !isAgentsPage, ...profileOf(choice, email),
      });
      if (isAgentsPage) noteForAgent(agent, `The owner has opened the page for "${email}" in a tab of its own, which is in front now.`, true);
      return choice.partition;
    },

    dismissTabMismatch(tabId) {
      const tab = findTab(tabId);
      if (!tab) return;
      // What the tab shows becomes what is expected of it, so the two agree. If it shows no
      // account, both are empty and the status is unknown. The stored acceptance is what later
      // syncs go by.
      const expectedAccount = normalizeAccountEmail(tab.signedInAccount);
      agent.updateTabAccountMetadata(tab.id, {
        expectedAccount,
        isExpectedHere: false,
        accepted: acceptAccountOf(tab, agent),
        accountMatchStatus: expectedAccount ? "matched" : "unknown",
        matchedWrongCompany: "",
        mismatchReason: "",
        profileLabel: accountProfileLabel(tab.signedInAccount, tab.partition) || tab.profileLabel,
      });
    },
  };

  /** The account that a page shows keeps the cookies that it has there. */
  function claimFor(observedEmail: string, partition: string, tab: AgentTab | undefined): void {
    if (!observedEmail) return;
    const companyEntityId = tab?.companyEntityId || agent.getWorkspacePartitionForActiveCompany().companyEntityId;
    claimPartitionForObservedAccount({ observedEmail, partition, companyEntityId, currentUrl: tab?.url });
  }

  function choosePartition(
    email: string, wishes: Partial<Parameters<typeof resolvePartitionForAccount>[0]>,
  ): AccountPartitionChoice {
    const { companyEntityId, partition: defaultCompanyPartition } = agent.getWorkspacePartitionForActiveCompany();
    // The wishes are spread last, so a caller can replace any of the defaults before them.
    return resolvePartitionForAccount({ email, companyEntityId, defaultCompanyPartition, activeTabs: tabsOfActiveCompany(agent), ...wishes });
  }
}

function profileOf({ partition, profileLabel }: AccountPartitionChoice, expectedAccount: string) {
  return { partition, profileLabel, expectedAccount };
}
