/*
 * Signs in with a saved credential and tells how it went. A credential is chosen first, then the
 * right page and browser profile are opened if need be, then the form is filled in, and the
 * outcome becomes text for the agent with a snapshot of the page. A sign-in that was triggered by
 * a navigation gives up silently where one that was asked for explains the problem, asks the owner
 * or opens another page. Failures are remembered per entry, so the same try isn't repeated until
 * something has changed.
 */
import { isSameServer, normalizeUrlForComparison } from "#common/net/comparable-address.ts";
import { hasSameAccounts, isSameProgram } from "#common/net/public-site.ts";
import { extractRegistrableDomain } from "#common/net/registrable-domain.ts";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { checkScopeLockUrl } from "#conversation/limits/scope-lock-check.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { getActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { getOwnersWords, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { isPartitionOwnedByAccount, normalizeAccountEmail } from "../accounts/account-email.ts";
import { isProjectOpen } from "../accounts/active-workspace.ts";
import { rememberAccountPartition } from "../accounts/map/observed-accounts.ts";
import { noteSignedInWith } from "../actions/second-look/signed-in-with.ts";
import { resultOf, type StepResult } from "../actions/step-result.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { lendEntry } from "../vault/lend-entry.ts";
import { chooseCredential, noLogins, wantedLogin } from "./choose-credential.ts";
import { noteRefusedSignIn } from "./refused-sign-ins.ts";
import type { SignInMethods } from "./sign-in-contract.ts";
import { signIn } from "./sign-in-flow.ts";
import type { SignInResult } from "./sign-in-result.ts";

/** What held when a sign-in failed: another try takes a new word of the owner, or a new password. */
interface Failure {
  /**
   * Compared as plain text with the latest words: the same sentence said again counts as no new
   * word.
   */
  ownersWords: string;
  /**
   * In milliseconds, to be compared with the entry's updatedAt.
   */
  at: number;
}

/**
 * The failures live as long as the returned object and are shared by the functions below, which
 * are hoisted and so can stand after the return.
 */
export function makeVaultLogin(agent: DockedBrowserAgent): Pick<SignInMethods, "performVaultLoginFlow"> {
  /** By entry: the site may take another account of the owner's. */
  const failures = new Map<string, Failure>();

  return {
    // Gives a string if it stopped before the form, a step result once there is an outcome, and
    // nothing if there was no form to use or an automatic try doesn't apply.
    async performVaultLoginFlow(action, signal, { autoTriggeredFromNavigate = false, mayFillIn = async () => null } = {}) {
      // By itself, the studio knows only the page, and its owner may have several accounts there.
      const wanted = { ...wantedLogin(agent, action), ...(autoTriggeredFromNavigate && { named: "" }) };
      // The address that was wanted. It stays fixed while agent.currentUrl moves with each
      // navigation.
      const { url } = wanted;
      let choice = await chooseCredential(agent, wanted);
      signal.throwIfAborted();
      // An empty account counts as missing too, hence the comparison with undefined.
      if ("missing" in choice && choice.missing !== undefined && !autoTriggeredFromNavigate) {
        const ask = (text: string) => agent.requestMandatoryApproval(action, text, signal, { isAboutPage: false });
        const isLent = await lendEntry(agent, { query: wanted.named || url, account: choice.missing, excludeEntryTypes: noLogins }, ask);
        signal.throwIfAborted();
        // Chosen afresh, so a lent entry passes the same checks as any other.
        if (isLent) choice = await chooseCredential(agent, wanted);
      }
      if ("problem" in choice) return autoTriggeredFromNavigate ? null : choice.problem;
      const { entry } = choice;
      // Stricter than isForPage below: a login for shop.test isn't used by itself on
      // blogs.shop.test, nor at another port.
      if (autoTriggeredFromNavigate && !isSameServer(entry.url, agent.currentUrl)) return null;
      if (!isForPage(entry, agent.currentUrl) || isInOthersProfile(entry)) {
        if (autoTriggeredFromNavigate) return null;
        // Prefers the wanted address if the entry belongs there. If Lights is saved for port 8123
        // and port 5000 was wanted, the saved address is opened.
        const problem = await openSite(isForPage(entry, url) ? url : entry.url, entry, signal);
        if (problem) return problem;
      }
      // Read only after a possible navigation, as failures count for the site where the form is.
      const domain = extractRegistrableDomain(agent.currentUrl);
      // Comes before any filling in: a challenge screen has no form of the site, and only the
      // owner can get past it.
      if (agent.isWebviewChallengeScreen()) return finish(entry, domain, { kind: "owner" }, signal);
      if (isRepetition(entry, domain)) {
        return `🛑 ${agent.currentUrl} did not take the saved sign-in for "${entry.siteName}" before. Don't try it again: ask the owner to save the right one, or to sign in by hand.`;
      }
      // Must be worked out before signIn, which may leave the page.
      const isSavedElsewhere = isForPage(entry, agent.currentUrl) && normalizeUrlForComparison(entry.url) !== normalizeUrlForComparison(agent.currentUrl);
      // The owner may be asked about a form only where no better page is left to try and somebody
      // wanted this sign-in.
      let result = await signIn(agent, entry, signal, (form, isLast) => mayFillIn(form, isLast && !isSavedElsewhere && !autoTriggeredFromNavigate));
      if (result?.kind === "unfit" && isSavedElsewhere && !autoTriggeredFromNavigate) {
        const problem = await openSite(entry.url, entry, signal);
        if (problem) return problem;
        // If the saved page has no form either, the earlier "unfit" and its reason stand.
        result = (await signIn(agent, entry, signal, mayFillIn)) ?? result;
      }
      const isAsked = isForPage(entry, url) && normalizeUrlForComparison(url) !== normalizeUrlForComparison(agent.currentUrl);
      // The current page had no form, so the wanted address gets a try if it is a different one.
      if (!result && isAsked && !autoTriggeredFromNavigate) {
        const problem = await openSite(url, entry, signal);
        if (problem) return problem;
        result = await signIn(agent, entry, signal, mayFillIn);
      }
      return result && finish(entry, domain, result, signal);
    },
  };

  /** At another port is another program, unless it is one under development that has only moved. */
  function isForPage(entry: VaultEntry, page: string): boolean {
    // A login saved for localhost:3000 fits localhost:3001 as long as no entry is saved for 3001
    // itself.
    const mayHaveMoved = isLocalDevUrl(page) && !agent.getCompanyScopedVaultEntries().some(({ url }) => isSameProgram(url, page));
    return isSameProgram(entry.url, page) || (mayHaveMoved && hasSameAccounts(entry.url, page));
  }

  /** The tab has the cookies of another company, or of another account alone. */
  function isInOthersProfile({ username }: VaultEntry): boolean {
    // Real Chrome has no docked tab, so there is no partition to compare.
    const tab = agent.viewMode === "chrome" ? undefined : agent.tabs.find(({ id }) => id === agent.activeTabId);
    if (!tab) return false;
    const isOtherCompanys = isProjectOpen(agent) && tab.companyEntityId && tab.companyEntityId !== agent.getWorkspacePartitionForActiveCompany().companyEntityId;
    // A user name that is no e-mail address normalizes to an empty string and says nothing about
    // the partition.
    return Boolean(isOtherCompanys) || (normalizeAccountEmail(username) !== "" && !isPartitionOwnedByAccount(username, tab.partition));
  }

  /** Gives the reason when the site can't be opened. */
  async function openSite(address: string, { username }: VaultEntry, signal: AbortSignal): Promise<string | null> {
    // Without a task, the owner has pressed "Sign in" himself.
    const scope = checkScopeLockUrl(address, getTaskAtWork() && getActiveScopeLock());
    if (!scope.allowed) return `🛑 ${scope.reason}`;
    const opened = await agent.navigateToUrl(address, { expectedAccount: normalizeAccountEmail(username), signal });
    signal.throwIfAborted();
    return opened.ok ? null : `🛑 ${address} could not be opened to sign in: ${opened.error}`;
  }

  /** Many pages don't tell who is signed in. */
  function rememberPlace({ url, username }: VaultEntry, account: string): void {
    const tab = agent.viewMode === "chrome" ? undefined : agent.tabs.find(({ id }) => id === agent.activeTabId);
    // Noted for the saved address and for the page reached, since a sign-in often ends elsewhere.
    noteSignedInWith(account, [url, agent.currentUrl], tab?.partition);
    if (tab) rememberAccountPartition({ email: username, partition: tab.partition, companyEntityId: tab.companyEntityId ?? "", currentUrl: tab.url });
  }

  function isRepetition(entry: VaultEntry, domain: string): boolean {
    const failure = failures.get(entry.id);
    // The domain's mark must still be there: whoever clears it, as injectVaultCredentialById does,
    // permits another try.
    if (!failure || !agent.failedLoginAttemptsByDomain.has(domain) || isLocalDevUrl(agent.currentUrl)) return false;
    // Both must be unchanged. Saving the entry after the failure, or any new words of the owner,
    // opens the way again.
    return entry.updatedAt < failure.at && failure.ownersWords === lastWords();
  }

  // The failure is recorded before the waits below, so an abort there can't lose it.
  async function finish(entry: VaultEntry, domain: string, result: SignInResult, signal: AbortSignal): Promise<StepResult> {
    const account = `"${entry.siteName}"${entry.username && ` as ${entry.username}`}`;
    // "unclear" counts as a failure because the password may have been sent. The other kinds leave
    // no mark.
    if (result.kind === "refused" || result.kind === "unclear") {
      noteRefusedSignIn(agent, domain);
      failures.set(entry.id, { ownersWords: lastWords(), at: Date.now() });
    }
    if (result.kind === "signed-in") {
      rememberPlace(entry, account);
      agent.forgetDeadRoutesOfSite(entry.url);
    }
    const said = describeResult(account, result);
    agent.logActivity("login", said.summary, { status: result.kind === "signed-in" ? "completed" : "failed" });
    // What broke it off may be another page, of which nothing is there yet.
    if (result.kind === "stuck") await agent.waitForNetworkAndDomIdle();
    // He may have signed in by hand.
    await agent.waitIfUserInControl(signal);
    signal.throwIfAborted();
    // The snapshot comes last so that it shows the page after the waiting; "See below" in the
    // advice refers to it. trim removes the line break that empty advice leaves.
    const text = `${said.summary}\n${said.advice}`.trim() + `\n\n${await agent.readPageSnapshot()}`;
    // Cuts the first word, the sign: "🛑 The site refused…" becomes "The site refused…".
    return { ...resultOf(text), reason: said.summary.replace(/^\S+ /, "") };
  }
}

/**
 * Each kind returns by itself, so under strict checks a new kind without a case fails to compile.
 */
function describeResult(account: string, result: SignInResult): { summary: string; advice: string } {
  switch (result.kind) {
    case "signed-in":
      return { summary: `✅ Signed in to ${account} with the saved credentials.`, advice: "" };
    case "owner":
      return {
        summary: `🖐️ ${account}: the site wants a code, an approval or a human now.`,
        advice: 'Hand over to the owner with ask_user. Tell him how to enter a code: press "+" beside the message field, choose "One-time code…" and answer you afterwards; or press "Take control", type it into the page itself, then press "Hand back". Never send the code as a message in the chat.',
      };
    case "refused":
      // The reason is the site's own text and is escaped before the agent reads it. If it is
      // empty, the colon and the quotes go too.
      return {
        summary: `🛑 The site refused the saved sign-in for ${account}${result.reason && `: "${escapeOutsideText(result.reason)}"`}.`,
        advice: "Don't try it again. Ask the owner to save the right password in the vault, or to sign in by hand.",
      };
    case "stuck":
      return { summary: `🛑 The sign-in for ${account} was not finished: ${escapeOutsideText(result.reason)}`, advice: "See below how far it got." };
    case "unfit":
      return {
        summary: `🛑 The saved sign-in for ${account} was not used here: ${result.reason}.`,
        advice: "If the site has another form to sign in with, go there and call login again. Else ask the owner.",
      };
    case "unclear":
      return {
        summary: `🛑 The sign-in for ${account} came to no end that could be seen.`,
        advice: "See below how far it got; ask the owner before you try it again.",
      };
  }
}

function lastWords(): string {
  return getOwnersWords(getTurnSessionId());
}
