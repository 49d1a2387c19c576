/*
 * Turns the signals read from a page into the account data of its tab: who is signed in, who is
 * expected and whether the two agree. The expected account is put together from the owner's words,
 * what the tab was opened for and saved logins. evaluateSignedInAccountStatus compares it with the
 * page, and a contaminated partition then overrides the result with a mismatch. An account seen in
 * a partition of its own is remembered there. Everything goes into one update, and the next sync
 * reads parts of it back, such as isExpectedHere and the label.
 */
import type { AgentTab, DockedBrowserAgent } from "../../core/contract.ts";
import { withoutAccount } from "../../tabs/place-tab.ts";
import { isAccountSignalExcludedUrl, isLocalOrInternalUrl, isMultiAccountSelectorUrl } from "../account-addresses.ts";
import { isProjectOpen } from "../active-workspace.ts";
import { accountProfileLabel, extractSignalEmails, isPartitionOwnedByAccount, normalizeAccountEmail } from "../account-email.ts";
import { extractExpectedAccountEmails } from "../expected-accounts.ts";
import { checkPartitionContamination, rememberAccountPartition } from "../map/observed-accounts.ts";
import { ownersWishes, savedLoginsFor } from "../owners-accounts.ts";
import { isolatedPrefix, localPartition } from "../partition-names.ts";
import { evaluateSignedInAccountStatus } from "../signed-in-account.ts";
import { findAcceptedAccount } from "./accepted-account.ts";
import type { TabAccountMethods } from "./tab-accounts-contract.ts";
import { tellingNames, tellingTitle } from "./telling-title.ts";

const longestAccountName = 48;

export function makeAccountSync(agent: DockedBrowserAgent): Pick<TabAccountMethods, "syncPassiveTabAccountSignals"> {
  return {
    syncPassiveTabAccountSignals(tabId, foundSignals, pageTitle = "") {
      const tab = agent.tabs.find(({ id }) => id === tabId);
      if (!tab) return;
      const url = tab.url || agent.currentUrl;
      if (isLocalOrInternalUrl(url)) {
        // An open page stays where its cookies are: a sign-in that came back to this machine would be opened twice.
        const partition = agent.tabWebviews.has(tabId) ? tab.partition : localPartition;
        return agent.updateTabAccountMetadata(tabId, { ...withoutAccount, partition });
      }

      // Only the signals are dropped for an excluded address; the title is still searched for
      // company names.
      const signals = isAccountSignalExcludedUrl(url) ? [] : foundSignals;
      const lock = agent.getActiveProjectIdentityLock();
      const isInFront = tabId === agent.activeTabId;
      // In the background, another company's tab may well show that company's account.
      if (!isInFront && tab.companyEntityId && tab.companyEntityId !== lock.companyEntityId) return;
      const partition = tab.partition || agent.getWorkspacePartitionForActiveCompany().partition;
      const isChooser = isProtectedChooser(tab, partition, url);
      const isAgents = agent.controlMode === "agent" && !tab.userProtected;
      // The owner's words count only while the agent has control and the tab is not protected.
      const said = isAgents ? ownersWishes(agent, agent.lastUserPromptText) : {};
      const [seen = ""] = extractSignalEmails(signals);
      // An isolated profile that shows its own account is right by itself, so that account becomes
      // the expected one below.
      const isOwnProfile = seen !== "" && partition.startsWith(isolatedPrefix) && isPartitionOwnedByAccount(seen, partition);
      const isNamed = extractExpectedAccountEmails(said).length > 0;
      const accepted = findAcceptedAccount(tab, agent, isNamed);
      // The acceptance holds while nobody is signed in, but not once a third account appears.
      const isAccepted = accepted !== null && (seen === "" || seen === accepted);
      // What the owner says now counts more than what the tab was opened for. Other accounts may wait in their profiles.
      const isOverruled = !isAccepted && (isInFront || !isOwnProfile) && isNamed;
      // With isExpectedHere set, the expected account came from a login saved for the site. It is
      // worked out anew each time, or it would follow the tab to other sites.
      const openedFor = isAccepted ? accepted : tab.isExpectedHere ? "" : (tab.expectedAccount ?? "");
      const wishes = { ...said, tabExpectedAccount: isChooser || isOverruled ? "" : isOwnProfile ? seen : openedFor };
      // Has to be found before the saved logins are added: it tells that neither the owner's words
      // nor the tab named an account, so an expectation can come only from those logins.
      const isExpectedHere = extractExpectedAccountEmails(wishes).length === 0;
      const expectedEmails = extractExpectedAccountEmails({
        ...wishes,
        ...(isAgents && !isChooser && savedLoginsFor(agent, url)),
      });
      const status = evaluateSignedInAccountStatus({
        detectedSignals: signals,
        pageTitle: tellingTitle(pageTitle || tab.title, url, seen),
        expectedEmails,
        // Without a project, every company is the owner's own, and none is meant.
        otherCompanyNames: isProjectOpen(agent) && !isAccepted ? tellingNames(lock.otherCompanyNames, url, seen) : [],
        companyName: lock.companyName,
        projectName: lock.projectName,
      });
      const observedEmail = status.detectedEmails[0] ?? "";
      const expectedEmail = status.expectedEmail ?? expectedEmails[0] ?? openedFor;
      // The owner has agreed to the account in this tab, so its partition is not checked against
      // him.
      const { contaminated, reason } = isAccepted
        ? { contaminated: false, reason: "" }
        : checkPartitionContamination({ partition, observedEmail, expectedEmail });
      // A wrong sign-in must not be remembered as the account's place, so the partition has to be
      // free of contamination and the account's own.
      if (observedEmail && partition !== localPartition && !contaminated && isPartitionOwnedByAccount(observedEmail, partition)) {
        const companyEntityId = tab.companyEntityId || lock.companyEntityId;
        rememberAccountPartition({ email: observedEmail, partition, companyEntityId, currentUrl: url });
      }

      const detected = status.primaryDetectedAccount ?? "";
      const expectedAccount = isChooser ? "" : expectedEmail;
      // A saved sign-in is no sign that anybody has signed in.
      const meant = isExpectedHere ? "" : expectedAccount;
      // In a contaminated partition the label names the account that was expected, and the one
      // shown only if there is none.
      const labelled = contaminated ? expectedAccount || observedEmail : detected || meant;
      // A label made from the account last shown, or set while only a saved login was expected,
      // goes once nobody is signed in. After Bob signs out, "bob@shop" is cleared, while a label
      // from elsewhere is kept.
      const isStale = tab.isExpectedHere || (isExpectedHere && tab.profileLabel === accountProfileLabel(tab.signedInAccount, partition));
      agent.updateTabAccountMetadata(tabId, {
        // A shortened address would be another account's.
        signedInAccount: normalizeAccountEmail(detected) || detected.slice(0, longestAccountName),
        expectedAccount,
        isExpectedHere: isExpectedHere && expectedAccount !== "",
        accountMatchStatus: contaminated ? "mismatch" : status.status,
        mismatchReason: contaminated ? reason : (status.mismatchReason ?? ""),
        matchedWrongCompany: status.matchedWrongCompany ?? "",
        profileLabel: accountProfileLabel(labelled, partition) || (isStale ? "" : tab.profileLabel),
      });
    },
  };
}

/** The owner chooses there, among all accounts. */
function isProtectedChooser({ userProtected }: AgentTab, partition: string, url: string): boolean {
  // A protected tab in an isolated partition is no chooser, as its account is already settled. For
  // a chooser no account is expected, so whichever he picks differs from none.
  return Boolean(userProtected) && !partition.startsWith(isolatedPrefix) && isMultiAccountSelectorUrl(url);
}
