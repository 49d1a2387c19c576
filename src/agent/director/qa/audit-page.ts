/*
 * Audits each page that the agent reads while the owner's app is built or tested, and puts what it
 * finds in front of the snapshot for the model. directReading is the way in: it may start a check,
 * then makes sure the browser is on the right server, and only then audits. The run has to start
 * first, because the audit notes its visit in the session it finds on the agent. The agent also
 * remembers which page a fault belongs to and what was already announced. A failed audit is logged
 * and leaves the snapshot as it was.
 */
import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import { createId } from "#common/ids.ts";
import { withLocalScheme } from "#common/net/local-server.ts";
import type { PageRecords } from "#common/operations/page-records.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { computeQaRouteGate } from "#projects/director/qa/qa-gate.ts";
import { canonicalizeQaRoute, recordQaRouteVisit, type FailedNetworkCall } from "#projects/director/qa/qa-routes.ts";
import { recordDirectorPageAudit } from "#projects/director/report/director-records.ts";
import { triagePageHealth, type PageHealthTriage } from "#projects/director/report/page-health-triage.ts";
import { classifyServerEnvironment, resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { DockedBrowserAgent, WritableAgent } from "../../browser/core/contract.ts";
import { callInPage } from "../../browser/page/script-methods.ts";
import type { PageReading } from "../../browser/snapshot/page-reading.ts";
import { hasCodingProgram } from "../../ide-bridge/bridge-programs.ts";
import { getActiveE2eQaPlan, type DirectorFields } from "../director-fields.ts";
import { emitDirectorVoiceCallout, isAutonomousDirectorModeActive, ownersRequest } from "../director-mode.ts";
import { blockLiveServer } from "../release/live-server-block.ts";
import { ensureDirectorActiveUrlMatchesStage } from "../release/tab-isolation.ts";
import { reportBug, sayReported } from "../report-bug.ts";
import { findWaitingFix } from "./mark-verified.ts";
import { startDirectorQaRun } from "./qa-run.ts";
import { announceDirectorSectionStartIfNew, noteShownTab, resolveDirectorSpokenSectionInfo } from "./spoken-sections.ts";

/**
 * Recognises a wish to see whether something works now. "Verify the latest fix" fits the fifth
 * pattern, and "check if the cart works again" the sixth, with "the cart" as the words between.
 * Those gaps are limited to a few words, and a plain "does the cart work" doesn't fit, as "again"
 * or "now" is missing.
 */
export const ownersCheck = wishPattern(
  "run (?:the )?director qa", "mark_bug_verified", "auto[- ]?qa", "test all phases",
  "(?:check|re-?check|re-?test|test|try(?: out)?|verify)(?: (?:out )?(?:that|the|their|this|your|\\w+'s))?(?: (?:last|latest|new))? fix(?:es)?",
  "(?:check|look|see|test|verify) (?:again )?(?:if|that|whether) (?:\\S+ ){1,5}(?:fixed|works? (?:again|now))", "is (?:\\S+ ){1,4}fixed(?: now)?",
  "did (?:\\S+ ){0,3}fix(?:es)? work", "does (?:\\S+ ){1,4}work (?:again|now)", "(?:check|re-?check|re-?test|test|try) (?:\\S+ ){1,4}again",
  "(?:check|see|test|verify) (?:if |that |whether )?(?:\\S+ ){0,4}(?:fix(?:es)? works?|(?:are|is) working (?:again|now))",
);
/**
 * Fits an unticked entry such as "- [ ] **Phase 2". A ticked one doesn't fit, nor does one without
 * an asterisk before "Phase".
 */
const openPhase = /- \[\s\]\s*\*{1,2}Phase\s+\d/i;

/** Looks over a page that was read, while the owner's own app is built or tested. Gives what the model reads. */
export async function directReading(agent: DockedBrowserAgent, page: PageReading, snapshot: string): Promise<string> {
  // Asked only while no run is active, so that reading the next page doesn't start the same check
  // over again.
  const wantsCheck = !agent.activeDirectorQaSession && ownersCheck.test(ownersRequest(agent));
  // In front of his own app, a fix that waits tells what "Did it work?" is about, whatever else the chat is for.
  const isAboutFix = wantsCheck && environmentOf(agent, page) !== "external" && findWaitingFix(agent) !== undefined;
  if (!isAutonomousDirectorModeActive(agent) && !isAboutFix) return snapshot;
  if (wantsCheck) startOwnersCheck(agent, page.url);
  try {
    const moved = await ensureDirectorActiveUrlMatchesStage(agent);
    // After a move, the page that was passed in is no longer the one to judge, so it isn't
    // audited. If the address has changed, the model gets a fresh snapshot instead of the old one.
    if (moved) return `${moved.banner}\n\n${moved.toUrl === moved.fromUrl ? snapshot : await agent.readPageSnapshot()}`;
    const report = await auditPage(agent, page);
    return report ? `${report}\n\n${snapshot}` : snapshot;
  } catch (error) {
    // The model needs the page in any case, so a failed move or report costs only the audit.
    console.error("[DaraVor Director] a page was not looked over", error);
    return snapshot;
  }
}

/** The owner wants to know whether what was delivered works. */
export function startOwnersCheck(agent: DockedBrowserAgent, pageUrl: string): void {
  const fix = findWaitingFix(agent);
  // Without a delivery or an open phase in the plan there is nothing to check, and no run is
  // started.
  if (!fix && !openPhase.test(agent.projectInfo?.masterPlanExcerpt ?? "")) return;
  // Errors from before the check must not count against what was delivered.
  agent.clearConsoleErrors();
  // Without a waiting fix the run gets an id of its own and tests the page in front. The || also
  // passes over empty texts: a fix with an empty milestoneId is known by its targetMilestone, and
  // one without an address is tested where the browser is.
  startDirectorQaRun(agent, {
    signalId: fix?.id ?? createId("check"),
    signalTitle: fix?.title ?? "",
    milestoneId: fix?.milestoneId || fix?.targetMilestone,
    targetUrl: withLocalScheme(fix?.url ?? "") || pageUrl,
    toldUrl: fix?.url,
    targetRoutes: fix?.targetRoutes,
    signalContent: fix?.content ?? "",
  });
}

/**
 * A page without an address counts as external, so it is neither audited nor taken for the app.
 */
function environmentOf({ projectInfo }: Pick<DockedBrowserAgent, "projectInfo">, { url }: PageReading): ReturnType<typeof classifyServerEnvironment> {
  return url ? classifyServerEnvironment(url, resolveProjectServerTargets(projectInfo)) : "external";
}

/** Notes how a page of the app fares. Gives what the model has to know of it. */
async function auditPage(agent: WritableAgent<DirectorFields>, page: PageReading): Promise<string> {
  const { projectInfo } = agent;
  const plan = getActiveE2eQaPlan(agent);
  const environment = environmentOf(agent, page);
  if (environment === "external") {
    // The app's page that comes next was not asked for with this address.
    agent.lastRequestedNavigateUrl = "";
    return "";
  }
  // A functional test may go on in a later turn than the one that has begun it.
  if (environment === "test_server" && plan && !plan.finalizedAt && !agent.isLiveServerBlocked) await blockLiveServer(agent, true);
  agent.lastAuditedPage = [page.url, page.text, ...page.elements.map((element) => element.line)].join("\n");
  noteShownTab(agent, page.url);
  const { errors, failedCalls } = await readRecords(agent, page);
  const is404Page = agent.lastSnapshotWas404;
  const health = { url: page.url, title: page.title, is404Page, devOverlayErrorText: page.devError, consoleErrors: errors, failedNetworkCalls: failedCalls };
  // The page's text is passed on only from a status of 500 up, where it is likely to hold the
  // server's own message.
  const triage = triagePageHealth({ ...health, projectPath: projectInfo?.projectPath ?? "", ...(page.httpStatus >= 500 && { failureText: page.text }) });
  recordDirectorPageAudit(projectInfo, {
    url: page.url,
    healthy: triage.healthy,
    consoleErrorCount: triage.severeConsoleErrors.length,
    httpErrorCount: triage.severeHttpFailures.length,
    ...(page.devError && { overlayError: firstCharacters(page.devError, 200) }),
  });
  // Read after the waiting above, so the visit goes to the run that is active now.
  const { activeDirectorQaSession: session, currentActiveSubTabs: subTabs } = agent;
  if (session) {
    const tabs = subTabs.length > 0 ? ` | Active Tab: ${subTabs.slice(0, 2).join(", ")}` : "";
    // consoleErrors comes after the spread on purpose: it replaces the full list with the severe
    // errors, so harmless lines don't count against the route.
    recordQaRouteVisit(session, {
      ...health,
      requestedUrl: agent.lastRequestedNavigateUrl,
      finalUrl: page.url,
      httpStatus: page.httpStatus,
      consoleErrors: triage.severeConsoleErrors,
      domCheckSummary: `${page.elements.length} interactive elements rendered${tabs}`,
    });
  }
  // Holds for one page only. Left in place, it would make the next page look like the answer to
  // this request.
  agent.lastRequestedNavigateUrl = "";
  if (loadSettings().directorQaMode !== "smoke") announceDirectorSectionStartIfNew(agent, page.url);
  else if (triage.healthy) sayThatPageIsClean(agent, page.url);
  return triage.shouldAutoReportBug ? reportPage(agent, page.url, triage) : "";
}

/** What this very page has run into. The agent's own list still holds the errors of the pages before. */
async function readRecords(agent: DockedBrowserAgent, { url, httpStatus }: PageReading): Promise<{ errors: string[]; failedCalls: FailedNetworkCall[] }> {
  const answer = await callInPage(agent, readPageRecords, []);
  // When the script fails or the page keeps no records, the lists are empty and the page counts as
  // free of errors of its own. Its HTTP status is still looked at.
  const { exceptions = [], consoleLogs = [], networkCalls = [], loadedAt } = (answer.ok && answer.value) || {};
  const origin = URL.parse(url)?.origin;
  const route = canonicalizeQaRoute(url);
  // An app that changes its pages without loading them keeps the faults of all.
  const isOfPage = (fault: unknown) => {
    // The first route on which a fault is seen keeps it. The load time is part of the key: the
    // same error under [1, …] stays with /throws when /fine is read, and after a reload it is a
    // new fault under [2, …].
    const key = JSON.stringify([loadedAt, fault]);
    const pageOfFault = agent.pagesOfFaults.get(key) ?? route;
    agent.pagesOfFaults.set(key, pageOfFault);
    return pageOfFault === route;
  };
  // isOfPage comes last because it also takes notes: calls that succeeded or went to another
  // origin are never assigned to a page.
  const failedCalls = networkCalls
    .filter((call) => call.status >= 400 && URL.parse(call.url)?.origin === origin && isOfPage(call))
    .map(({ url: address, status, method }) => ({ url: address, status, method }));
  // The page's own failed status goes in front and skips isOfPage, so a broken page counts as
  // broken at each reading, not just the first.
  return {
    errors: [...exceptions, ...consoleLogs.filter((line) => line.startsWith("[error]"))].filter(isOfPage),
    failedCalls: httpStatus >= 400 ? [{ url, status: httpStatus, method: "GET" }, ...failedCalls] : failedCalls,
  };
}

/** Runs in the page. */
function readPageRecords(): Partial<PageRecords> & { loadedAt: number } {
  // Runs outside this module, so it may use only what the page has. timeOrigin changes with each
  // load and stays the same while an app swaps its views, which is what readRecords relies on.
  // Without the records, loadedAt is all it gives.
  return { ...(globalThis as { __vyraDevTools?: PageRecords }).__vyraDevTools, loadedAt: performance.timeOrigin };
}

function sayThatPageIsClean(agent: DockedBrowserAgent, url: string): void {
  if (!agent.activeDirectorQaSession) return;
  const { key, spokenName, isAuthScreen } = resolveDirectorSpokenSectionInfo(agent, url);
  if (isAuthScreen || agent.directorSectionPassedSet.has(key)) return;
  // Marked as started too, so a section that was already called clean isn't announced as beginning
  // afterwards.
  agent.directorSectionStartedSet.add(key);
  agent.directorSectionPassedSet.add(key);
  emitDirectorVoiceCallout(`Smoke health clean on ${spokenName} — zero console or server errors.`);
}

async function reportPage(agent: DockedBrowserAgent, url: string, triage: PageHealthTriage): Promise<string> {
  const { bugTitle: title, bugDetailsMarkdown: content, severeConsoleErrors: consoleErrors } = triage;
  const reported = await reportBug(agent, { title, content, url, consoleErrors });
  const { escalation, isInReport } = reported;
  const shown = escapeOutsideText(oneLine(title));
  // Ends here, before the activity log and the callout, since nothing was sent. The model gets the
  // text for the owner instead.
  if (escalation) return `[🛑 3-STRIKE LOOP BREAKER]: "${shown}" on ${oneLine(url)} was not sent to the coding program any more. End your turn and tell the owner:\n${escapeOutsideText(escalation)}`;
  agent.logActivity("send_bug_report", `🤖 Auto-Dispatched Page Error Bug Report to Zerudoravoz: "${title}"`, { url, details: content });
  const { key, spokenName } = resolveDirectorSpokenSectionInfo(agent, url);
  // Section and title together: the same fault is spoken once for a section, but another fault
  // there, or the same one elsewhere, is spoken too.
  const announced = `${key}::${title}`;
  if (!agent.directorBugAnnouncedSet.has(announced)) {
    agent.directorBugAnnouncedSet.add(announced);
    sayReported(agent, `Found a bug on section ${spokenName}: ${title}.`, reported);
  }
  // Only the missing routes are wanted here, so the gate is asked without console errors. When
  // none are missing, the second line is false and the filter drops it.
  const open = computeQaRouteGate({ session: agent.activeDirectorQaSession, liveConsoleErrors: [] }).missingRoutes;
  return [
    `[🤖 DIRECTOR AUTO-BUG-REPORT DISPATCHED TO ZERUDORAVOZ${isInReport ? " & SAVED TO DIRECTOR_REPORT.md" : ""}]: Detected "${shown}" on ${oneLine(url)} and automatically transmitted a structured bug_report over the Bridge! ${hasCodingProgram(agent) ? "You may finish your QA turn cleanly and wait for Zerudoravoz's fix_ready signal. Tell the owner what doesn't work yet." : "No coding program is connected, so nobody mends it now: tell the owner."}`,
    open.length > 0 && `Before that, look at the routes that are still to be checked: ${open.join(", ")}`,
  ].filter(Boolean).join("\n");
}
