import { isLocalDevUrl } from "#common/net/local-server.ts";
import { oneLine } from "#common/text/one-line.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { classifyServerEnvironment, resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import { isAutonomousDirectorModeActive } from "../../director/director-mode.ts";
import { hasCodingProgram } from "../../ide-bridge/bridge-programs.ts";
import { findLastChromeAccount } from "../accounts/owners-accounts.ts";
import { detectPortalPermissionDenied } from "../accounts/signed-in-account.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { isWorkPortalUrl } from "../navigation-guards/work-portal.ts";
import type { PageReading } from "./page-reading.ts";
import { nameOfPage, wrapPageText } from "./wrap-page-text.ts";

/** In one line, which the next heading in brackets ends. */
export function listPageWords(words: readonly string[]): string {
  return words.map((text) => oneLine(text).replace(/[[\]]/g, "")).join(" | ");
}

export function alertLine({ alerts }: PageReading): string {
  const words = listPageWords(alerts);
  return words && `[ACTIVE PAGE ALERTS]: ${words}`;
}

export function chatDatesLine({ chatDates }: PageReading): string {
  return chatDates.length === 0
    ? ""
    : `[📅 VISIBLE CHAT TIMELINE DATES / DIVIDERS IN VIEWPORT]: ${listPageWords(chatDates)} (Use these date headers to verify whether you are still within the user's requested date window or have scrolled past the cutoff!)`;
}

export function devErrorLines(agent: DockedBrowserAgent, { url, devError }: PageReading): string {
  // Any site could show the like, and have it reported.
  if (!devError || !isLocalDevUrl(url)) return "";
  // While the app is tested, each broken page is reported as it is read.
  const order = !hasCodingProgram(agent) ? " — MEND IT" : isAutonomousDirectorModeActive(agent) ? "" : " — CALL send_bug_report OVER THE BRIDGE IMMEDIATELY";
  return `[🚨 LOCAL DEV COMPILE / RUNTIME ERROR OVERLAY DETECTED ON SCREEN${order}]:\n${wrapPageText(devError, url)}`;
}

/** On which of the project's servers the page lies. */
export function environmentLine({ projectInfo }: DockedBrowserAgent, url: string): string {
  const environment = projectInfo && url ? classifyServerEnvironment(url, resolveProjectServerTargets(projectInfo)) : "external";
  if (environment === "external") return "";
  return environment === "test_server"
    ? `[🧪 ACTIVE PAGE URL ENVIRONMENT: LOCAL TEST SERVER (${oneLine(url)}) — Stay strictly on localhost until Live Deployment is approved/triggered!]`
    : `[🌐 ACTIVE PAGE URL ENVIRONMENT: LIVE PRODUCTION WEBSITE (${oneLine(url)})]`;
}

/** Who the page is signed in as, where that is wrong or known to be right. */
export function buildAccountCheckBanner(agent: DockedBrowserAgent, page: PageReading): string {
  const tab = agent.viewMode === "chrome" ? undefined : agent.tabs.find(({ id }) => id === agent.activeTabId);
  const expectedEmail = tab?.expectedAccount || findLastChromeAccount(agent);
  const portal = detectPortalPermissionDenied(turnsAway(page) ? { pageTitle: page.title, snapshotText: page.text, expectedEmail } : {});
  const isWrong = tab?.accountMatchStatus === "mismatch";
  if (isWrong || portal.isPermissionDenied) {
    const reason = escapeOutsideText((isWrong && tab.mismatchReason) || portal.reason || "Another account is signed in here.");
    return `[🚨 ACCOUNT CHECK]: ${reason} Change nothing here before the right account${expectedEmail && ` (${expectedEmail})`} is signed in.`;
  }
  return tab?.accountMatchStatus === "matched" && tab.signedInAccount ? `[👤 SIGNED IN AS]: ${escapeOutsideText(nameOfPage(tab.signedInAccount))}` : "";
}

const longestNotice = 1500;

/** Whether the page shows nothing but why it may not be seen. In any other, the same words may be a customer's. */
function turnsAway({ url, httpStatus, text, elements }: PageReading): boolean {
  if (httpStatus === 401 || httpStatus === 403) return true;
  return isWorkPortalUrl(url) && text.length < longestNotice && !elements.some(({ tagName }) => /^(?:textarea|select)$/i.test(tagName));
}
