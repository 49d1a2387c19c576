import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import { isSameServer } from "../net/comparable-address.ts";
import { hasSameAccounts, isSameProgram, publicSite } from "../net/public-site.ts";
import type { CredentialRequest, VaultEntry, VaultEntryType } from "../operations/vault-operations.ts";
import { hasName } from "../text/has-name.ts";
import { withoutQuotes } from "../text/without-quotes.ts";
import type { StoredEntry } from "./stored-entry.ts";

/** "Stripe API key" and "STRIPE_SECRET_KEY" are what is saved as "Stripe". */
const keyWords = /(?:^|[\s_-]+)(?:(?:access|api|secret)[\s_-]*)?(?:key|token)s?$/;

/** The entry that a save changes: the one of this id, else the same account of the same site and company. */
export function findEntryToChange(stored: readonly StoredEntry[], change: Partial<VaultEntry>): StoredEntry | undefined {
  return stored.find((candidate) => hasId(candidate, change.id))
    ?? stored.find(({ entry }) => companyOf(entry) === companyOf(change) && isSameCredential(entry, change));
}

/** Whether both are the same account of one site, whoever uses it. A key is its project's own: "Stripe" is another one in the company's next shop. */
export function isSameCredential(entry: VaultEntry, change: Partial<VaultEntry>): boolean {
  const { siteName, url, entryType, username } = change;
  const [project, otherProject] = [projectOf(entry), projectOf(change)];
  return isSameText(entry.siteName, siteName)
    && (typeOf(entry) === "login" || !project || !otherProject || isSameText(project, otherProject))
    && isForSite(entry, url)
    && (!entryType || entryType === typeOf(entry))
    && (!username || !entry.username || isSameText(entry.username, username));
}

/** The saved sign-in of the same account, whatever it is called: a second one would hold the old password. */
export function findSameLogin(entries: readonly VaultEntry[], { url = "", username }: Partial<VaultEntry>): VaultEntry | undefined {
  return entries.find((entry) => typeOf(entry) === "login" && isSameText(entry.username, username) && isSameProgram(entry.url, url));
}

/** What is saved for a page: for the program there, or else for its site, as a server under development moves from port to port. */
export function savedForPage<Entry extends Pick<VaultEntry, "url">>(entries: readonly Entry[], page: string): Entry[] {
  const ofSite = entries.filter(({ url }) => hasSameAccounts(url, page));
  const ofProgram = ofSite.filter(({ url }) => isSameProgram(url, page));
  return ofProgram.length > 0 ? ofProgram : ofSite;
}

/** What tells it from others of the same site: "Stripe (live)". */
export function nameOfEntry({ siteName, username }: Pick<VaultEntry, "siteName" | "username">): string {
  return username.trim() ? `${siteName} (${username.trim()})` : siteName;
}

export function mayUseEntry(entry: Partial<VaultEntry>, companyEntityId: string): boolean {
  const isTheirs = (companyName: string) => resolveCompanyWorkspaceIdentity({ companyName }).companyEntityId === companyEntityId;
  return ["", companyEntityId].includes(companyOf(entry)) || (entry.sharedWith?.some(isTheirs) ?? false);
}

/** The entry that the query means, among those that the active company may use. */
export function findRequestedEntry(stored: readonly StoredEntry[], request: CredentialRequest): StoredEntry | undefined {
  return requestedEntries(stored, request)[0];
}

/** All that the query can mean: "Stripe" is the live key as well as the test key. */
export function requestedEntries(stored: readonly StoredEntry[], request: CredentialRequest): StoredEntry[] {
  const query = withoutQuotes(request.query);
  if (!query) return [];
  const company = activeCompany(request);
  const candidates = stored.filter(({ entry }) =>
    mayUseEntry(entry, company) && !request.excludeEntryTypes?.includes(typeOf(entry)));

  const keyName = query.toLowerCase().replace(keyWords, "");
  const namedBy: ((candidate: StoredEntry) => boolean)[] = [
    (candidate) => hasId(candidate, query),
    ({ entry }) => isSameText(entry.siteName, query) || isSameText(nameOfEntry(entry), query),
    ({ entry }) => hasSameAccounts(entry.url, query),
    // "Meta" isn't "Metabase", where there is a "Meta Business" as well.
    ({ entry }) => hasName(entry.siteName, query),
    ({ entry }) => [entry.siteName, entry.url].some((text) => text.toLowerCase().includes(query.toLowerCase())),
    ({ entry }) => keyName !== "" && typeOf(entry) !== "login" && entry.siteName.toLowerCase().includes(keyName),
  ];
  const named = namedBy.map((test) => candidates.filter(test)).find((found) => found.length > 0) ?? [];

  const preferences: ((candidate: StoredEntry) => boolean)[] = [
    ({ entry }) => isSameText(entry.username, request.username),
    ({ entry }) => (typeOf(entry) === "login") !== Boolean(request.preferNonLogin),
    ({ entry }) => hasSameAccounts(entry.url, request.liveWebviewUrl ?? ""),
    ({ entry }) => isSameProgram(entry.url, request.liveWebviewUrl || query),
    ({ entry }) => !entry.needsPasswordUpdate && entry.authStatus !== "needs_update",
    ({ entry }) => companyOf(entry) === company,
    ({ entry }) => isSameText(entry.projectName, request.activeProjectName),
    ({ entry }) => isSameServer(entry.url, request.liveWebviewUrl || query),
  ];
  return preferences.reduce((left, test) => (left.some(test) ? left.filter(test) : left), named);
}

function activeCompany(request: CredentialRequest): string {
  return resolveCompanyWorkspaceIdentity({
    companyEntityId: request.activeCompanyEntityId,
    companyName: request.activeCompanyName,
    projectName: request.activeProjectName,
  }).companyEntityId;
}

/** "" for an entry that every company may use. */
export function companyOf({ companyName, projectName }: Partial<VaultEntry>): string {
  const name = companyName?.trim() || projectName?.trim();
  return name ? resolveCompanyWorkspaceIdentity({ companyName: name }).companyEntityId : "";
}

/** "" for what the whole company uses. */
function projectOf({ companyName, projectName = "" }: Partial<VaultEntry>): string {
  return isSameText(projectName, companyName) ? "" : projectName.trim();
}

function typeOf({ entryType = "login" }: VaultEntry): VaultEntryType {
  return entryType;
}

function hasId({ entry, otherIds }: StoredEntry, id: string | undefined): boolean {
  return id !== undefined && (entry.id === id || otherIds.includes(id));
}

/**
 * One name can stand for several sites: "Saved Website" is what an entry without a name gets. And an entry that was saved
 * for no site must not get one by its name alone: its secret would go there.
 */
function isForSite(entry: VaultEntry, given = ""): boolean {
  const isSame = typeOf(entry) === "login" ? isSameProgram : hasSameAccounts;
  return given.trim() === "" || isSame(entry.url, given) || (publicSite(entry.url) === "" && publicSite(given) === "");
}

function isSameText(one = "", other = ""): boolean {
  const text = one.trim().toLowerCase();
  return text !== "" && text === other.trim().toLowerCase();
}
