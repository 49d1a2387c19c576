import { siteNamed } from "#common/net/address.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { getOrCreateDirectorProjectRecord } from "#projects/director/report/director-records.ts";
import {
  classifyServerEnvironment, moveToServer, resolveProjectServerTargets, rewriteUrlForDirectorStage, wantsLiveServerCheck,
} from "#projects/director/release/server-targets.ts";
import type { DockedBrowserAgent } from "../../browser/core/contract.ts";
import { isAutonomousDirectorModeActive, ownersRequest } from "../director-mode.ts";
import { ownTestServer } from "../test-server.ts";
import { blockLiveServer } from "./live-server-block.ts";

type Server = "test_server" | "live_server";

/** Leaves the check with one of the project's two servers, so that none is taken for the other. */
export function enforceDirectorTabIsolation(agent: DockedBrowserAgent, wanted?: Server): void {
  for (const domain of ["localhost", "127.0.0.1"]) agent.failedLoginAttemptsByDomain.delete(domain);
  const { projectInfo } = agent;
  if (!projectInfo) return;
  const targets = resolveProjectServerTargets(projectInfo);
  const isLive = getOrCreateDirectorProjectRecord(projectInfo).activeStage === "live_verify_qa" || wantsLiveServerCheck(ownersRequest(agent));
  const kept = wanted ?? (isLive ? "live_server" : "test_server");
  const left: Server = kept === "test_server" ? "live_server" : "test_server";
  void blockLiveServer(agent, kept === "test_server");

  const isOnOther = (url: string) => classifyServerEnvironment(url, targets) === left;
  // The owner's own tabs are none of the check's.
  const ofTask = agent.tabs.filter(({ id }) => agent.taskTabs.ids.includes(id));
  for (const { id, url, userProtected } of ofTask) {
    if (id !== agent.activeTabId && !userProtected && isOnOther(url)) void agent.closeTab(id);
  }
  const active = ofTask.find(({ id }) => id === agent.activeTabId);
  const server = kept === "test_server" ? targets.testServerUrl : targets.liveServerUrl;
  const address = active && isOnOther(active.url) ? moveToServer(active.url, server) || server : "";
  if (address) void agent.navigateToUrl(address, { forceCurrentTab: true });
}

/** The banner tells the model where it is now, and why. */
interface StageGuardRedirect {
  redirected: true;
  fromUrl: string;
  toUrl: string;
  banner: string;
}

/** Takes the agent to the server that the stage of the work is about. Null where it is there already. */
export async function ensureDirectorActiveUrlMatchesStage(agent: DockedBrowserAgent): Promise<StageGuardRedirect | null> {
  const { projectInfo, currentUrl: fromUrl } = agent;
  if (!projectInfo || !fromUrl || agent.controlMode !== "agent" || !isAutonomousDirectorModeActive(agent)) return null;
  const targets = resolveProjectServerTargets(projectInfo);
  const userPrompt = ownersRequest(agent);
  const session = agent.activeDirectorQaSession;
  // What is tested on this computer must not go on at the customers' site, whatever was last tested there.
  const activeStage = session && isLocalServerUrl(session.targetUrl) ? "local_test_qa" : getOrCreateDirectorProjectRecord(projectInfo).activeStage;
  const { effectiveUrl, rewrittenFromLiveToTest, rewrittenFromTestToLive } = rewriteUrlForDirectorStage({
    requestedUrl: fromUrl, activeStage, targets, userPrompt,
  });
  const { testServerUrl, liveServerUrl } = targets;
  // At the address that stands in for a test server, nothing or another project's app answers.
  const isOnlyLive = rewrittenFromLiveToTest && !ownTestServer(projectInfo) && testServerUrl === resolveProjectServerTargets(null).testServerUrl;
  // Whoever names a server wants to see that one.
  const isAskedFor = !session && userPrompt.toLowerCase().includes(siteNamed(rewrittenFromLiveToTest ? liveServerUrl : fromUrl));
  if (isOnlyLive || isAskedFor || (!rewrittenFromLiveToTest && !rewrittenFromTestToLive)) return null;
  const reason = rewrittenFromLiveToTest
    ? `Local Test Server QA requires ${testServerUrl} (NOT Live Server ${liveServerUrl})`
    : `Live Website QA requires ${liveServerUrl} (NOT Localhost ${testServerUrl})`;
  agent.logActivity("navigate", `🛡️ URL Origin Guard: Auto-redirected ${fromUrl} -> ${effectiveUrl} (${reason})`, { url: effectiveUrl });
  enforceDirectorTabIsolation(agent, rewrittenFromLiveToTest ? "test_server" : "live_server");
  const signal = agent.activeActionAbortController?.signal ?? new AbortController().signal;
  // What the owner has open stays as it is.
  await agent.navigateToUrl(effectiveUrl, { forceCurrentTab: agent.taskTabs.ids.includes(agent.activeTabId), signal });
  await agent.maybeAutoLoginAfterNavigation(effectiveUrl, signal);
  const toUrl = agent.currentUrl || effectiveUrl;
  return {
    redirected: true, fromUrl, toUrl,
    banner: `[🛡️ URL ORIGIN GUARD — AUTO-CORRECTED SERVER ENVIRONMENT]: Your browser tab was on \`${fromUrl}\`, which is the WRONG server for the current stage (${reason})! Vyra Bot automatically checked the page URL, redirected you to \`${toUrl}\`, and ran automatic sign-in. Inspect and verify THIS page before completing QA!`,
  };
}
