/*
 * Opens addresses in the agent's browser and steps back to earlier pages. Both ways of opening
 * settle the address first and then share one routine with a fixed order: refuse an address that
 * is a mere guess, note it, navigate, sort out failures and missing pages, and lastly look at
 * refusal, sign-in and account. Each of these last steps may put another text in the place of the
 * page that was read. The abort signal is looked at again after the long waits, so that a step
 * broken off meanwhile logs and changes nothing more.
 */
import { noteRequestedAddress } from "#agent/director/qa/spoken-sections.ts";
import { checkNavigationBlocklist } from "#common/guards/navigation-blocklist.ts";
import { needsAccountCheck } from "#common/guards/account-checks.ts";
import { normalizeAccountEmail } from "../../accounts/account-email.ts";
import { jobberDomain } from "#common/services/business-sites.ts";
import type { StepResult, ToolAnswer } from "../step-result.ts";
import { withPage, type ToolHandler, type ToolStep } from "../tool-step.ts";
import { wantedAddress } from "../guards/wanted-address.ts";

export const navigate: ToolHandler = (step) => open(step, false);
export const openTab: ToolHandler = (step) => open(step, true);

async function open(step: ToolStep, openInNewTab: boolean): Promise<ToolAnswer> {
  const { agent, action } = step;
  const url = wantedAddress(action);
  // An empty tab is an answer for openTab alone; navigate without an address falls through to the
  // warning below.
  if (!url && openInNewTab) {
    agent.addTab();
    return "✅ Opened an empty tab. Navigate to an address next.";
  }
  if (!url) return `⚠️ ${action.tool} needs ${action.tool === "search" ? '"query"' : 'a "url"'}.`;
  return openAddress(step, url, { openInNewTab });
}

/** `done` says what was done, where that is more than opening the address. */
export async function openAddress(step: ToolStep, url: string, { openInNewTab = false, done = "" }): Promise<ToolAnswer> {
  const { agent, action, signal } = step;
  // This comes before the address is noted and the tab is touched, so a refused guess leaves
  // neither a note nor a tab marked as loading.
  const guess = refuseGuess(step, url);
  if (guess) return guess;

  noteRequestedAddress(agent, url);
  // The last argument is the tab's loading mark, as the call after the navigation shows, which
  // passes isLoading() there. It is set before the wait and put right again if the navigation
  // fails.
  agent.updateTabUrlAndTitle(agent.activeTabId, undefined, undefined, true);
  agent.showWork({ status: `Opening ${url}` });
  const opened = await agent.navigateToUrl(url, { openInNewTab, signal });
  signal.throwIfAborted();
  // What was refused before it began has no end that the page would tell.
  if (!opened.ok) agent.updateTabUrlAndTitle(agent.activeTabId, undefined, undefined, agent.getActiveWebview()?.isLoading() ?? false);
  // Where a site says so without a page of its own, the browser takes it for a failure.
  const isMissing = /\(HTTP (?:404|410)\)/.test(opened.error ?? "");
  // An error with "(HTTP 500)" ends here. One with "(HTTP 404)" or "(HTTP 410)" goes on although
  // nothing was opened, because the recovery below may still find a way.
  if (!opened.ok && !isMissing) return describeFailure(step, url, opened.error ?? "");
  // The page text is put together before recovery and sign-in, and is the answer only if none of
  // the steps below returns one of its own.
  const page = await withPage(step, `✅ Opened ${agent.currentUrl}`);
  const recovery = await agent.autoRecoverFrom404IfDetected(url, signal);
  signal.throwIfAborted();
  // A recovery counts as a failed step even where the navigation itself went well: the page that
  // was asked for is not the one that is shown.
  if (recovery) {
    agent.logActivity(action.tool, `${url} was not found`, { url, status: "failed" });
    return { outcome: "failed", text: recovery, reason: `${url} was not found.` };
  }
  // What still isn't ok here was a 404 or 410 without recovery, since other failures have returned
  // above.
  if (!opened.ok) {
    // The tab that was opened for it is gone again.
    agent.recordDead404RouteEverywhere(url);
    return describeFailure(step, url, opened.error ?? "");
  }
  agent.logActivity(action.tool, done || `Opened ${agent.currentTitle || agent.currentUrl}`);
  // This isn't awaited, so the answer doesn't wait for it. URL.parse gives null for an address it
  // can't read, and then nothing is fetched ahead.
  if (URL.parse(agent.currentUrl)?.host.includes(jobberDomain)) void agent.speculativelyPrefetchNextRoutes(agent.currentUrl);

  // Real Chrome comes before the sign-in: if the refused page goes on there, its text is the
  // answer and neither login nor account check is run here.
  const elsewhere = await agent.continueRefusedPageInRealChrome(signal);
  signal.throwIfAborted();
  if (elsewhere) return elsewhere;
  const signIn = await agent.maybeAutoLoginAfterNavigation(url, signal);
  signal.throwIfAborted();
  // A change of account wins over the text of the sign-in, and that over the plain page. Whether a
  // sign-in has just happened is handed on, because the account check takes it into account.
  return (await changeToExpectedAccount(step, url, signIn !== null)) ?? signIn ?? page;
}

/** Null for an address that may be there. */
export function refuseGuess({ agent, action }: Pick<ToolStep, "agent" | "action">, url: string): StepResult | null {
  // The check is also exported by itself, for callers that have only an agent and an action. Its
  // refusal is a finished result that can be returned as it stands.
  const provenance = agent.verifyDeepUrlProvenance(url);
  if (provenance.allowed) return null;
  // No matter of safety, of which the model is reminded in later turns.
  agent.logActivity(action.tool, `Did not open ${url}: it is gone, or a mere guess`, { url, status: "failed" });
  return { outcome: "failed", text: provenance.blockedMessage, reason: `${url} was not there before.` };
}

/** Opens the page under the right account where it shows another one. Null where there is nothing to change. */
async function changeToExpectedAccount({ agent, signal }: ToolStep, url: string, postLoginJustCompleted: boolean): Promise<string | null> {
  // The tab is looked up by a function and not held, because the scan below may change what is
  // known of its account, and the status must be read after it.
  const findTab = () => agent.tabs.find(({ id }) => id === agent.activeTabId);
  const before = findTab();
  const isCheckNeeded = needsAccountCheck({
    postLoginJustCompleted,
    currentUrl: agent.currentUrl,
    accountStatus: before?.accountMatchStatus,
    viewMode: agent.viewMode,
    detectedEmails: [normalizeAccountEmail(before?.signedInAccount)].filter(Boolean),
    expectedEmail: before?.expectedAccount,
  });
  if (!isCheckNeeded || !before) return null;
  await agent.scanTabAccount(before.id);
  signal.throwIfAborted();
  const tab = findTab();
  // Only a mismatch with both accounts known leads to a change. An unclear status, or a tab that
  // has gone meanwhile, leaves the page as it is.
  if (tab?.accountMatchStatus !== "mismatch" || !tab.signedInAccount || !tab.expectedAccount) return null;
  const { switched, message } = await agent.ensureIsolatedProfileTabForAccount(
    { expectedEmail: tab.expectedAccount, targetUrl: url, activeTab: tab }, signal,
  );
  return switched ? message : null;
}

function describeFailure({ agent, action }: ToolStep, url: string, error: string): StepResult {
  agent.logActivity(action.tool, `Could not open ${url}: ${error}`, { url, status: "failed" });
  // A timeout is told apart from other failures, because the tab is still loading then and waiting
  // can help.
  if (error.includes("timed out")) {
    const reason = `${url} has not answered yet (${error}).`;
    return { outcome: "failed", text: `⚠️ ${reason} The tab goes on loading it: wait and read_page, or try another address.`, reason };
  }
  // Where a redirect was stopped, the tab still names the address that it led to.
  const shown = agent.currentUrl && !checkNavigationBlocklist(agent.currentUrl) ? ` In front now: ${agent.currentUrl}` : "";
  const reason = `${url} could not be opened: ${error}`;
  return { outcome: "failed", text: `❌ ${reason}${shown}`, reason };
}

export const goBack: ToolHandler = async (step) => {
  const { agent, action } = step;
  const page = agent.getActiveWebview();
  // In real Chrome this call already goes back and tells whether it could. In the docked browser
  // canGoBack only asks, and the step itself follows below. Without a page the answer is
  // undefined, which counts as nothing to go back to.
  const hasGone = agent.viewMode === "chrome" ? await agent.goBackInRealChrome() : page?.canGoBack();
  if (!hasGone) return "⚠️ There is no page to go back to in this tab.";
  if (agent.viewMode !== "chrome") await page?.goBack();
  await agent.waitForNetworkAndDomIdle();
  agent.logActivity(action.tool, `Went back to ${agent.currentTitle || agent.currentUrl}`);
  return withPage(step, `✅ Went back to ${agent.currentUrl}`);
};
