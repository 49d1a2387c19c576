import type { FreshPlanState } from "#common/operations/project-asset-operations.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { E2eQaPlan } from "#projects/director/qa/e2e-plan.ts";
import { buildQaPassSummary, type QaGateVerdict } from "#projects/director/qa/qa-gate.ts";
import { recordDirectorQaResult } from "#projects/director/report/director-records.ts";
import { createDirectorQaSession, type DirectorQaSession, type QaSignal } from "#projects/director/qa/qa-routes.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { DockedBrowserAgent, WritableAgent } from "../../browser/core/contract.ts";
import { changeProjectInfo, projectForTask } from "../../ide-bridge/bridge-state.ts";
import { dropDirectorQaSession, type DirectorFields } from "../director-fields.ts";
import { errorsOfApp, evaluateActiveDirectorQaGate, resetDirectorVoiceAuditTracker } from "../director-mode.ts";
import { blockLiveServer } from "../release/live-server-block.ts";
import { reportBug, sayReported } from "../report-bug.ts";
import { markBugVerified } from "./mark-verified.ts";
import { resolveDirectorSpokenSectionInfo } from "./spoken-sections.ts";

/** Takes over how the plans stand now. Null where nobody can tell. */
export async function refreshProjectPlanFromDisk(agent: DockedBrowserAgent): Promise<Outcome<FreshPlanState> | null> {
  const projectPath = agent.projectInfo?.projectPath || agent.activeProjectPath;
  const read = getShellBridge()?.projectReadFreshPlanState;
  if (!read || !projectPath) return null;
  const fresh = await read({ projectPath, masterPlanFile: agent.projectInfo?.masterPlanFile }).catch(() => null);
  const known = agent.projectInfo;
  if (fresh?.ok && known) {
    const { activeWorkspacePlan: plan } = fresh;
    changeProjectInfo(agent, {
      masterPlanFile: fresh.masterPlanFile || known.masterPlanFile,
      masterPlanExcerpt: fresh.masterPlanExcerpt || known.masterPlanExcerpt,
      activePlanSubtreeExcerpt: fresh.activePlanSubtreeExcerpt ?? known.activePlanSubtreeExcerpt,
      activePlanId: fresh.activePlanId ?? known.activePlanId,
      canonicalPlanMirrorPath: fresh.canonicalPlanMirrorPath ?? known.canonicalPlanMirrorPath,
      activeWorkspacePlanTitle: plan?.title ?? known.activeWorkspacePlanTitle,
      activeWorkspacePlanStatus: plan?.status ?? known.activeWorkspacePlanStatus,
      syncedAt: Date.now(),
    });
    agent.emit();
  }
  return fresh;
}

/** From now on, each page that is read counts for this check. One that was still running ends without a verdict. */
export function startDirectorQaRun(agent: WritableAgent<DirectorFields>, signal: QaSignal): void {
  resetDirectorVoiceAuditTracker(agent);
  agent.lastRequestedNavigateUrl = "";
  agent.reportedQaRoutes.clear();
  agent.pagesOfFaults.clear();
  agent.activeDirectorQaSession = createDirectorQaSession(signal);
  if (!isLocalServerUrl(signal.targetUrl)) return;
  const { projectInfo } = agent;
  // The app runs wherever its program says now, not where it ran yesterday.
  const isElsewhere = projectInfo?.testServerUrl && !isLocalServerUrl(projectInfo.testServerUrl);
  if (!isElsewhere) changeProjectInfo(agent, { testServerUrl: new URL(signal.targetUrl).origin });
  void blockLiveServer(agent, true);
}

/** The functional tests that come next. They may write, so the live server is out of reach. */
export async function startFunctionalTests(agent: WritableAgent<DirectorFields>, plan: E2eQaPlan): Promise<void> {
  const { activeE2eQaPlan: last, otherE2eQaPlans: others } = agent;
  agent.otherE2eQaPlans = [...(last ? [last] : []), ...others].filter(({ projectPath }) => projectPath && projectPath !== plan.projectPath);
  agent.activeE2eQaPlan = plan;
  await blockLiveServer(agent, true);
}

/** Whatever was tested, its turn is over. A test that has begun since goes on, and keeps the live server out of reach. */
export function endDirectorQaRun(agent: DockedBrowserAgent, session = agent.activeDirectorQaSession): void {
  dropDirectorQaSession(agent, session);
  if (agent.activeDirectorQaSession) return;
  if (session?.isFixReadyQaSession) void projectHub.endMilestoneTest(projectForTask(agent)?.id ?? "");
  agent.emit();
  void blockLiveServer(agent, false);
}

/** Ends the check with its turn, and tells the coding program how it went. Gives what the owner may read of that. */
export async function ensureDirectorQaTerminalBridgeVerdict(agent: DockedBrowserAgent): Promise<string | null> {
  const session = agent.activeDirectorQaSession;
  // The test may have ended elsewhere, such as with a mail that the app has sent.
  const url = (isLocalServerUrl(agent.currentUrl) && agent.currentUrl) || session?.targetUrl || "";
  const isJudged = session?.isFixReadyQaSession && !session.terminalVerdictEmitted && !session.pageless && isLocalServerUrl(url) && loadSettings().directorQaEnabled;
  if (!isJudged) {
    dropDirectorQaSession(agent);
    return null;
  }
  const gate = evaluateActiveDirectorQaGate(agent);
  try {
    return gate.allowed ? await passRun(agent, session, gate) : await rejectRun(agent, session, gate, url);
  } finally {
    dropDirectorQaSession(agent, session);
  }
}

async function passRun(agent: DockedBrowserAgent, { signalId, signalTitle, milestoneId }: DirectorQaSession, gate: QaGateVerdict): Promise<string> {
  const notes = buildQaPassSummary({ milestoneTitle: signalTitle, gate });
  const { text } = await markBugVerified(agent, { passed: true, bugId: signalId, milestoneId, targetMilestone: signalTitle, notes });
  return text;
}

async function rejectRun(agent: DockedBrowserAgent, session: DirectorQaSession, gate: QaGateVerdict, url: string): Promise<string | null> {
  const { signalTitle } = session;
  const { reasons, loginRedirectRoutes, httpFailedRoutes, overlayErrorRoutes, verifiedRoutes } = gate;
  const hasSeenPages = [loginRedirectRoutes, httpFailedRoutes, overlayErrorRoutes, verifiedRoutes].some(({ length }) => length > 0);
  // Whatever the program hears of it, what was to be mended is open again. Without a model that answers, nothing was tested.
  if (hasSeenPages) recordDirectorQaResult(agent.projectInfo, { passed: false, routeUrl: url });
  const reasonLines = reasons.map((reason) => `\n- ${reason}`).join("");
  if (loginRedirectRoutes.length > 0) {
    const title = `[QA_STUCK_ON_LOGIN] Autonomous QA redirected to /login (${loginRedirectRoutes.join(", ")})`;
    const content = `Autonomous Director QA for "${signalTitle}" bounced to login instead of verifying requested target routes:${reasonLines}`;
    const reported = await reportBug(agent, { title, content, url, isLedgered: false });
    const sent = "I sent an authentication bug report to the coding agent over the Bridge to fix.";
    sayReported(agent, `QA remained stuck on the login screen instead of reaching ${signalTitle}.`, reported, sent);
    return reported.escalation || title;
  }
  if (httpFailedRoutes.length > 0 || overlayErrorRoutes.length > 0 || gate.consoleErrorCount > 0) {
    if (isReported(agent, gate)) return null;
    const title = `[QA_VERIFICATION_FAILED] Detected errors during QA of "${signalTitle}"`;
    const errors = errorsOfApp(agent).slice(0, 5).map((error) => `\n- ${error}`).join("");
    const content = `Detected verification failures during Director QA of "${signalTitle}":${reasonLines}${errors && `\nConsole Errors:${errors}`}`;
    const reported = await reportBug(agent, { title, content, url, isLedgered: false });
    sayReported(agent, `Found errors during QA on section ${resolveDirectorSpokenSectionInfo(agent, url).spokenName}.`, reported);
    return reported.escalation || title;
  }
  agent.logActivity("mark_bug_verified", `Blocked automatic VERIFY_PASS for "${signalTitle}": ${reasons.join("; ")}`, { url, status: "blocked" });
  return null;
}

/** The coding program has heard of each broken page already, while it was read. */
function isReported({ reportedQaRoutes }: DockedBrowserAgent, { httpFailedRoutes, overlayErrorRoutes, verifiedRoutes }: QaGateVerdict): boolean {
  const broken = [
    ...httpFailedRoutes.map(({ route }) => route),
    ...overlayErrorRoutes,
    ...verifiedRoutes.filter(({ consoleErrors }) => consoleErrors.length > 0).map(({ canonicalRoute }) => canonicalRoute),
  ];
  return reportedQaRoutes.size > 0 && broken.every((route) => reportedQaRoutes.has(route));
}
