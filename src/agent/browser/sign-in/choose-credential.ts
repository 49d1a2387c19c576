import { siteNamed } from "#common/net/address.ts";
import { hasSameAccounts } from "#common/net/public-site.ts";
import type { VaultEntry, VaultEntryType } from "#common/operations/vault-operations.ts";
import { someNames } from "#common/text/some-names.ts";
import { withoutQuotes } from "#common/text/without-quotes.ts";
import { requestedEntries, savedForPage } from "#common/vault/entry-choice.ts";
import { withoutSecret } from "#common/vault/stored-entry.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { withoutNothing } from "#conversation/protocol/without-nothing.ts";
import { getOwnersWords, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { normalizeAccountEmail } from "../accounts/account-email.ts";
import { avoidsAccount, chooseVaultLoginAccount, extractExpectedAccountEmails } from "../accounts/expected-accounts.ts";
import { ownerOf } from "../accounts/company-records.ts";
import { ownersWishes } from "../accounts/owners-accounts.ts";
import { rankVaultLoginsForUrl } from "../accounts/vault-logins.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { findCompanysOwn, isWorking } from "../vault/page-account.ts";

interface WantedLogin {
  /** The entry's id, name or address, or "". */
  named: string;
  /** The sign-in page. */
  url: string;
  /** The user name to sign in with, or "". */
  account: string;
}

export function wantedLogin({ currentUrl }: DockedBrowserAgent, written: AgentAction): WantedLogin {
  const action = withoutNothing(written);
  return {
    named: withoutQuotes(actionText(action, "siteName", "query")),
    url: actionText(action, "url").trim() || currentUrl,
    account: withoutAt(actionText(action, "username", "accountEmail")),
  };
}

/** Social networks show names as "@teashop". */
function withoutAt(username: string): string {
  return username.trim().replace(/^@/, "");
}

export const noLogins: VaultEntryType[] = ["api_key", "secret_token", "recovery_code", "otp_backup"];

const mostNamed = 12;

/** Behind the name of a site: "my Shop login". */
const loginWords = /(?:^|\s+)(?:account|credentials?|log-?in|password|sign-?in|(?:web)?site)$/i;

/** The problem is worded for the model. `missing`: the company has saved none of this user name, or "" for none at all. */
export type CredentialChoice = { entry: VaultEntry } | { problem: string; missing?: string };

/** Finds the active company's sign-in for a site. It comes without its secret. */
export async function chooseCredential(agent: DockedBrowserAgent, wanted: WantedLogin): Promise<CredentialChoice> {
  const choice = await findCredential(agent, wanted);
  // Without a task, the owner has pressed "Sign in" himself.
  const isAvoided = "entry" in choice && getTaskAtWork() !== null && avoidsAccount(wishesOfTurn(agent), choice.entry.username);
  return isAvoided ? { problem: `🛑 The owner doesn't want ${choice.entry.username} to be used. Ask him which account to sign in with.` } : choice;
}

function wishesOfTurn(agent: DockedBrowserAgent) {
  return ownersWishes(agent, getOwnersWords(getTurnSessionId()));
}

async function findCredential(agent: DockedBrowserAgent, { named, url, account }: WantedLogin): Promise<CredentialChoice> {
  const ask = (query: string) => agent.findVaultEntry(query, { excludeEntryTypes: noLogins });
  const byName = named ? await ask(named) : null;
  // Nothing but its id leads to an entry that doesn't hold the words.
  const isById = byName && ![byName.siteName, byName.url].some((text) => text.toLowerCase().includes(named.toLowerCase()))
    && !hasSameAccounts(byName.url, named);
  if (isById) return usable(byName);
  if (named && !byName) {
    const here = findSpokenOf(agent.getCompanyScopedVaultEntries(), named, url);
    const bare = named.replace(/^(?:my|our|the)\s+/i, "").replace(loginWords, "");
    if (!here && bare !== named) return findCredential(agent, { named: bare, url, account });
    if (!here) return noCredentials(agent, named, account);
    return findCredential(agent, { named: "", url, account: account || (isSpokenOf(here.username, named) ? here.username : "") });
  }

  const logins = agent.getCompanyScopedVaultEntries().filter(({ entryType = "login" }) => entryType === "login");
  const { companyEntityId } = agent.getActiveProjectIdentityLock();
  // "Google" and "google.com" are "Google Ads" as well as "Google Workspace".
  const alike = new Set(requestedEntries(logins.map(withoutSecret), { query: named, activeCompanyEntityId: companyEntityId }).map(({ entry }) => entry));
  // One name can stand for several sites: "Saved Website" is what an entry without a name gets.
  const entries = logins.filter((entry) => !byName || entry.siteName === byName.siteName || alike.has(entry));
  const isHere = entries.some((entry) => hasSameAccounts(entry.url, url));
  const currentUrl = isHere ? url : (byName?.url || url);
  const vaultEntries = savedForPage(entries, currentUrl);
  if (account) {
    const names = vaultEntries.map((entry) => ({ entry, name: withoutAt(entry.username).toLowerCase() }));
    // Asked which one to use, the owner may only say "ana".
    const begun = names.filter(({ name }) => name.startsWith(`${account.toLowerCase()}@`));
    const wanted = names.find(({ name }) => name === account.toLowerCase())?.entry ?? (begun.length === 1 ? begun[0]?.entry : undefined);
    return wanted ? usable(wanted) : noCredentials(agent, account, account);
  }

  const said = wishesOfTurn(agent);
  const tab = agent.tabs.find(({ id }) => id === agent.activeTabId);
  // What is open may be another site's.
  const isOfTab = !tab?.url || hasSameAccounts(tab.url, currentUrl);
  const demanded = [said.explicitExpectedAccount, isOfTab ? normalizeAccountEmail(tab?.expectedAccount) : ""].find((email) => email && !avoidsAccount(said, email)) ?? "";
  const wishes = { ...said, tabExpectedAccount: demanded };
  const allowed = vaultEntries.filter(({ username }) => !avoidsAccount(said, username));
  const choice = chooseVaultLoginAccount({ ...wishes, vaultEntries: allowed, currentUrl });
  const fitting = choice.ambiguous ? allowed.filter(({ username }) => choice.candidateEmails.includes(normalizeAccountEmail(username))) : allowed.filter(isWorking);
  const accounts = [...new Set(fitting.map(({ username }) => username.trim()).filter(Boolean))];
  // Many accounts have a name in place of an address, which no rule finds in his words.
  if (choice.ambiguous || (accounts.length > 1 && extractExpectedAccountEmails(wishes).length === 0)) {
    const own = findCompanysOwn(fitting, agent.getActiveProjectIdentityLock());
    if (own) return usable(own);
    const reason = choice.reason || `Several sign-ins are saved for ${siteNamed(currentUrl)} (${accounts.join(", ")}).`;
    return { problem: `🖐️ ${reason} Call login again with "username": the one that the owner has named, or else ask him first.` };
  }
  const saved = rankVaultLoginsForUrl({ vaultEntries: allowed, currentUrl, preferredEmail: choice.chosenEmail });
  const chosen = saved.find(({ email }) => choice.candidateEmails.includes(email));
  if (demanded && saved.length > 0 && chosen?.email !== demanded) return noCredentials(agent, demanded, demanded);

  const best = (chosen ?? saved[0])?.entry ?? allowed[0] ?? vaultEntries[0];
  const entry = (best && (await ask(best.id))) ?? byName ?? (await ask(url));
  return entry ? usable(entry) : noCredentials(agent, url, demanded);
}

/** A sign-in for the very page, which is meant by "GitHub login" or by its user name as well. */
function findSpokenOf(entries: readonly VaultEntry[], named: string, url: string): VaultEntry | undefined {
  const here = savedForPage(entries.filter(({ entryType = "login" }) => entryType === "login"), url);
  return here.find(({ username }) => isSpokenOf(username, named)) ?? here.find(({ siteName }) => isSpokenOf(siteName, named));
}

function isSpokenOf(name: string, words: string): boolean {
  const [part, whole] = [name, words].map((text) => text.toLowerCase().replace(/\s+/g, "")) as [string, string];
  return part.length > 2 && whole.includes(part);
}

function usable(entry: VaultEntry): CredentialChoice {
  if (!entry.needsPasswordUpdate) return { entry };
  return { problem: `🛑 The saved password for "${entry.siteName}" is out of date. Ask the owner to save the new one.` };
}

/** He saved it while he had another project open, and has forgotten that. */
function savedForOther(agent: DockedBrowserAgent, wanted: string): string {
  const usable = new Set(agent.getCompanyScopedVaultEntries().map(({ id }) => id));
  const isWanted = ({ siteName, url }: VaultEntry) => siteName.toLowerCase() === wanted.toLowerCase() || hasSameAccounts(url, wanted);
  const [owner = ""] = agent.vaultEntries.filter((entry) => entry.hasPassword && !usable.has(entry.id) && isWanted(entry)).map(ownerOf).filter(Boolean);
  return owner && ` One is saved for "${owner}": tell the owner that he can choose that project above the chat, or change its company in the vault.`;
}

function noCredentials(agent: DockedBrowserAgent, wanted: string, missing: string): CredentialChoice {
  const { companyName } = agent.getActiveProjectIdentityLock();
  const logins = agent.getCompanyScopedVaultEntries().filter(({ entryType = "login" }) => entryType === "login");
  const saved = [...new Set(logins.map(({ siteName, url }) => siteName || siteNamed(url)))];
  const others = saved.length > 0 ? ` Saved are ${someNames(saved, mostNamed)}: if one of them is meant, call login with that name. Else ask` : " Ask";
  return { missing, problem: `No saved credentials for "${wanted}"${companyName && ` of ${companyName}`}.${savedForOther(agent, wanted)}${others} the owner to save the sign-in, or to sign in by hand in the docked browser.` };
}
