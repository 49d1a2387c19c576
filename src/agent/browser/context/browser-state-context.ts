import { isCredentialId } from "#common/connectors/credential-id.ts";
import { parseWebAddress, siteNamed } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import type { VaultEntry } from "#common/operations/vault-operations.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { mayUseEntry } from "#common/vault/entry-choice.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { AgentTab, ControlMode, ProjectIdentityLock } from "../core/contract.ts";
import { findCompanysOwn, findPageAccounts } from "../vault/page-account.ts";
import { describePage, formatOpenTabsSummary } from "./open-tabs.ts";

export interface BrowserStateContextInput {
  /** A later step of the same turn. */
  isContinuationStep: boolean;
  identityLock: ProjectIdentityLock;
  tabs: readonly AgentTab[];
  activeTabId: string;
  currentUrl: string;
  currentTitle: string;
  controlMode: ControlMode;
  safeMode: boolean;
  /** Of all companies, newest first. */
  vaultEntries: readonly VaultEntry[];
  /** Whether the site has refused the saved sign-in. */
  isSignInRefused: boolean;
  /** What the owner has had kept that may help now. */
  notes: readonly string[];
  projectInfo: ProjectServers | null;
  /** Where the project's app runs before the owner's eyes. */
  runningApp?: string;
  recentSecurityTelemetry: readonly string[];
  directorQaEnabled: boolean;
}

export interface ProjectServers {
  liveServerUrl?: string | undefined;
  targetUrl?: string | undefined;
}

const mostKeys = 12;
const longestLine = 240;

/** The browser in a few lines, for every step of the model. The owner's standing requirements reach it with the task's ledger. */
export function composeBrowserStateContext(input: BrowserStateContextInput): string {
  const { identityLock, currentUrl, currentTitle, projectInfo, isContinuationStep } = input;
  const { companyName, projectName } = identityLock;
  const liveHost = projectInfo ? findLiveHost(projectInfo) : "";
  const isInFront = input.tabs.some(({ id, url }) => id === input.activeTabId && url === currentUrl);
  const lines = [
    "=== BROWSER ===",
    [`Company: ${companyName}`, projectName ? `Project: ${projectName}` : "No project is open", liveHost && `Live site: ${liveHost}`].filter(Boolean).join(" | "),
    input.runningApp && `The project's app runs at ${input.runningApp}, where the owner watches it. It shows your edits by itself: start no other server.`,
    !currentUrl && "No page is open.",
    // The list of tabs marks the one in front.
    currentUrl && !isInFront && `Current page: ${describePage(currentTitle, currentUrl)}`,
    input.controlMode === "user" && "The owner has control of the browser: your browser steps wait until it is handed back.",
    input.safeMode && "Safe mode is on: the owner approves every click, every typing and every login.",
    input.directorQaEnabled && liveHost && `Director QA is on: test on the test server, and change nothing on ${liveHost}.`,
    input.tabs.some(({ url }) => url) && formatOpenTabsSummary(input.tabs, input.activeTabId, identityLock.companyEntityId),
    ...vaultLines(input),
    list("Notes for this company and for all", input.notes),
    // Later steps have seen for themselves what was refused since.
    !isContinuationStep && list("Recent security events", input.recentSecurityTelemetry.map((line) => firstCharacters(oneLine(line), longestLine))),
  ];
  return lines.filter(Boolean).join("\n");
}

/** The host of the project's live site, "" when none is known. */
export function findLiveHost({ liveServerUrl = "", targetUrl = "" }: ProjectServers): string {
  if (liveServerUrl.trim()) return siteNamed(liveServerUrl);
  const target = parseWebAddress(targetUrl);
  return target && !isLocalServerUrl(target.href) ? siteNamed(target.href) : "";
}

function vaultLines({ vaultEntries, identityLock, tabs, activeTabId, currentUrl, isSignInRefused }: BrowserStateContextInput): string[] {
  const entries = vaultEntries.filter((entry) => entry.hasPassword && mayUseEntry(entry, identityLock.companyEntityId));
  // Those of connected services are used by the studio itself.
  const keys = entries.filter(({ id, entryType = "login" }) => entryType !== "login" && !isCredentialId(id)).slice(0, mostKeys);
  const signIns = isSignInRefused ? [] : findPageAccounts(entries, currentUrl);
  const own = findCompanysOwn(signIns, identityLock);
  const isSignedIn = tabs.some(({ id, signedInAccount }) => id === activeTabId && signedInAccount);
  const choice = signIns.length > 1 && !own && !isSignedIn ? ", of which the owner means one" : "";
  const named = (own ? [own] : signIns).map(({ siteName, username }) => `${username.trim()} ("${siteName}")`);
  return [
    named.length > 0 ? `Saved sign-in for this page${choice}: ${named.join(", ")}` : "",
    keys.length > 0 ? `Saved keys (get_vault_secret gives a handle): ${keys.map(({ siteName }) => siteName).join(", ")}` : "",
  ].map((line) => firstCharacters(escapeOutsideText(line), 2 * longestLine));
}

function list(heading: string, items: readonly string[]): string {
  const lines = items.map((item) => `- ${escapeOutsideText(item)}`);
  return lines.length > 0 ? [`${heading}:`, ...lines].join("\n") : "";
}
