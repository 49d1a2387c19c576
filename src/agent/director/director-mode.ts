import { siteNamed } from "#common/net/address.ts";
import { classifySessionRole } from "#common/prompts/session-role.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { getOwnersWords, getPinnedGoal, getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { computeQaRouteGate, type QaGateVerdict } from "#projects/director/qa/qa-gate.ts";
import type { DirectorQaSession } from "#projects/director/qa/qa-routes.ts";
import { classifyServerEnvironment, resolveProjectServerTargets } from "#projects/director/release/server-targets.ts";
import { isHarmlessError } from "#projects/director/report/page-health-triage.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { getActiveE2eQaPlan, type DirectorFields, type FunctionalTests } from "./director-fields.ts";

export function getActiveDirectorQaSession(agent: Pick<DirectorFields, "activeDirectorQaSession">): DirectorQaSession | null {
  return agent.activeDirectorQaSession;
}

type PageAtHand = Pick<DockedBrowserAgent, "activeDirectorQaSession" | "currentUrl" | "projectInfo" | "recentConsoleErrors">;

/** A test may also lead elsewhere, such as to a mail that the app has sent. */
export function isAtOtherSite({ activeDirectorQaSession: session, currentUrl, projectInfo }: Omit<PageAtHand, "recentConsoleErrors">): boolean {
  const isTested = session !== null && siteNamed(currentUrl) === siteNamed(session.targetUrl);
  return currentUrl !== "" && !isTested && classifyServerEnvironment(currentUrl, resolveProjectServerTargets(projectInfo)) === "external";
}

/** What speaks against the app. Other sites print errors of their own. */
export function errorsOfApp(page: PageAtHand): string[] {
  return isAtOtherSite(page) ? [] : page.recentConsoleErrors.filter((error) => !isHarmlessError(error));
}

/** Whether enough was seen, without a fault, to call the running check passed. */
export function evaluateActiveDirectorQaGate(agent: PageAtHand & FunctionalTests): QaGateVerdict {
  const { activeDirectorQaSession: session } = agent;
  const plan = getActiveE2eQaPlan(agent);
  const gate = computeQaRouteGate({ session, liveConsoleErrors: errorsOfApp(agent) });
  const isOfThisRun = session !== null && plan !== null && Date.parse(plan.createdAt) >= session.startedAt;
  const open = isOfThisRun ? plan.testCases.filter(({ status }) => status !== "passed" && status !== "skipped") : [];
  if (open.length === 0) return gate;
  return { ...gate, allowed: false, reasons: [...gate.reasons, `Functional test(s) not passed: ${open.map(({ id }) => id).join(", ")}.`] };
}

/** The task at hand is to test the owner's own app. That deliveries are tested makes no test of all else that he asks for. */
export function isAutonomousDirectorModeActive(agent: FunctionalTests & Pick<DirectorFields, "activeDirectorQaSession">): boolean {
  if (agent.activeDirectorQaSession) return true;
  const sessionId = getTurnSessionId();
  if (getSessionIntentClassification(sessionId)?.kind !== "software_director_or_qa") return false;
  const plan = getActiveE2eQaPlan(agent);
  const isTesting = plan !== null && !plan.finalizedAt;
  return isTesting || (loadSettings().directorQaEnabled && /director|qa_tester/.test(classifySessionRole(getPinnedGoal(sessionId)).role));
}

/** What the owner asked for. A coding program's words choose neither the server nor what is checked: "" where the turn is its own. */
export function ownersRequest({ lastUserPromptText }: Pick<DockedBrowserAgent, "lastUserPromptText">): string {
  return getOwnersWords(getTurnSessionId()) && lastUserPromptText;
}

/** Tells the owner aloud how the check goes, until he stops it: its last step may still be on its way out. */
export function emitDirectorVoiceCallout(text: string, isBlockerOrFinalVerdict = false): void {
  if (!getTaskAtWork()) return;
  sendWindowEvent("daravor-director-voice-callout", { text, isBlockerOrFinalVerdict });
}

/** Each section is spoken of once: from now on, anew. */
export function resetDirectorVoiceAuditTracker(agent: DirectorFields): void {
  agent.directorSectionStartedSet.clear();
  agent.directorSectionPassedSet.clear();
  agent.directorBugAnnouncedSet.clear();
  agent.activeDirectorSubTabLabel = "";
}

/** The coding program knows the outcome: the end of the turn sends it no other. */
export function markDirectorQaTerminalVerdictEmitted({ activeDirectorQaSession }: Pick<DirectorFields, "activeDirectorQaSession">, session = activeDirectorQaSession): void {
  if (session) session.terminalVerdictEmitted = true;
}
