import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { evaluateActiveDirectorQaGate, getActiveDirectorQaSession } from "#agent/director/director-mode.ts";
import { tellFaults } from "#agent/director/found-faults.ts";
import { markBugVerified } from "#agent/director/qa/mark-verified.ts";
import { endDirectorQaRun, ensureDirectorQaTerminalBridgeVerdict } from "#agent/director/qa/qa-run.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { isReadOnlyIntent } from "#common/prompts/prompt-cues.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { asksForChange } from "#knowledge/playbooks/playbook-hit.ts";
import { isSaving } from "#knowledge/playbooks/playbook-steps.ts";
import { computeQaRouteGate } from "#projects/director/qa/qa-gate.ts";
import type { DirectorQaSession } from "#projects/director/qa/qa-routes.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf } from "#projects/hub/project-records.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { TurnRun } from "../turn-run.ts";
import { getRunningTurn } from "../turn-slot.ts";

/** The turn has told the coding program itself what it found, or has given it the work. */
const reportLabel = /^(?:mark_bug_verified|send_bug_report|direct_zerudoravoz|coding_agent_direct_task)/;

/**
 * A fix waited to be tested, and the turn has gone through the app without an error: then the fix is
 * good. Else the coding program hears what is wrong. Gives what the reply says of it, "" for nothing.
 */
export async function judgeTestedFix(run: TurnRun, finalText: string, hasSucceeded: boolean): Promise<string> {
  const session = getActiveDirectorQaSession(agent);
  try {
    const verdict = (!run.isStopped && (await judge(run, finalText, hasSucceeded))) || "";
    const faults = tellFaults(agent, run.task);
    const open = !verdict && !faults && !run.isStopped && hasSucceeded && session ? tellWhatIsOpen(session) : "";
    return [!faults.includes(verdict) && verdict, faults, open].filter(Boolean).map((text) => `\n\n${text}`).join("");
  } catch (error) {
    return `\n\n⚠️ The coding program couldn't be told how the test went: ${reasonOf(error)}`;
  } finally {
    // After a stop, another turn may have begun a check of its own.
    if ([run, null].includes(getRunningTurn())) endDirectorQaRun(agent, session);
  }
}

async function judge(run: TurnRun, finalText: string, hasSucceeded: boolean): Promise<string | null> {
  const isPlainEnd = hasSucceeded && !run.tellsOfFault && !run.stepLog.some((label) => reportLabel.test(label));
  // Clean pages alone prove nothing where the model broke off, asks the owner something, or has said itself that it doesn't work.
  if (!isPlainEnd && evaluateActiveDirectorQaGate(agent).allowed) return "";
  return (isPlainEnd && (await autoVerifyDirectorQa(finalText))) || ensureDirectorQaTerminalBridgeVerdict(agent);
}

/** The model may call something tested that it has hardly looked at. */
function tellWhatIsOpen(session: DirectorQaSession): string {
  if (!session.isFixReadyQaSession || session.terminalVerdictEmitted) return "";
  const { reasons } = computeQaRouteGate({ session, liveConsoleErrors: [] });
  const reason = reasons.join(" ") || "The test has not shown that it works.";
  return `⚠️ “${escapeOutsideText(session.signalTitle)}” is not verified yet. ${escapeOutsideText(reason)}`;
}

/** A delivery is being tested, and nobody has said yet whether it works. */
export function isVerdictOpen(): boolean {
  const session = getActiveDirectorQaSession(agent);
  return session?.isFixReadyQaSession === true && !session.terminalVerdictEmitted && agent.reportedQaRoutes.size === 0;
}

/** What the model hears when it ends without a verdict; "" when it may. */
export function missingVerdict(): string {
  if (!isVerdictOpen()) return "";
  // A route may hold words of the program's.
  const missingRoutes = evaluateActiveDirectorQaGate(agent).missingRoutes.filter((route) => !/\s/.test(route));
  const open = missingRoutes.length > 0 ? ` Not looked at yet: ${missingRoutes.join(", ")}.` : "";
  return `The test has no outcome yet.${open} What was delivered works: "mark_bug_verified". It doesn't, or you can't get there: "send_bug_report" with what is wrong. Then give the owner your whole answer again.`;
}

async function autoVerifyDirectorQa(finalText: string): Promise<string> {
  const session = getActiveDirectorQaSession(agent);
  const isVerified = session?.isFixReadyQaSession === true
    && loadSettings().directorQaEnabled
    // That a text was read doesn't tell whether it is right.
    && !session.pageless
    && isLocalServerUrl(agent.currentUrl)
    && agent.recentConsoleErrors.length === 0
    && evaluateActiveDirectorQaGate(agent).allowed;
  if (!isVerified) return "";

  const { signalId: bugId, milestoneId, signalTitle: targetMilestone } = session;
  const notes = finalText.trim() || "Autonomous Director QA verified localhost routes with zero runtime or console errors.";
  const { text } = await markBugVerified(agent, { passed: true, notes, bugId, milestoneId, targetMilestone });
  return text;
}

/** Keeps the way through a site that led somewhere. The owner finds it in the log: it is no part of his answer. */
export async function keepLearnedWay(run: TurnRun): Promise<void> {
  const { recentCapturedCount, verifiedWriteCount, saveCount } = agent.getSessionKeyProofSummary();
  const hasCapturedOrSaved = recentCapturedCount + verifiedWriteCount + saveCount > 0
    || run.recordedSteps.some(({ tool }) => tool === "harvest_table");
  const isLookup = getSessionIntentClassification(run.sessionId)?.kind === "web_read_only_lookup" || isReadOnlyIntent(run.goal);
  if (!run.hasPageProgress || !(hasCapturedOrSaved || isLookup) || run.recordedSteps.length < 2) return;
  // Where no model has judged the prompt, nearly everything passes for a look-up.
  const hasSaved = run.recordedSteps.some(({ tool, ariaName }) => isSaving({ action: tool, exactText: ariaName }));
  const isReadOnly = !hasCapturedOrSaved && !hasSaved && !asksForChange(run.goal);

  try {
    const { publishRecordedWorkflow } = await import("#knowledge/hive/recorded-workflow.ts");
    const { promotedPublicDomains: shared, savedLocalOnlyDomains: kept } = await publishRecordedWorkflow({
      recordedSteps: run.recordedSteps,
      userGoal: run.goal,
      companies: projectHub.getState().projects.map(companyNameOf),
      verifiedCompletion: true,
      verifiedCaptureOrSave: hasCapturedOrSaved,
      domProgressed: run.hasPageProgress,
      workflowKind: isReadOnly ? "read_only" : "mutation",
      isReadOnlyWorkflow: isReadOnly,
    });
    const log = (summary: string) => agent.logActivity("learned_way", summary, { isPictured: false });
    if (kept.length > 0) log(`Remembered the way through ${kept.join(", ")}`);
    if (shared.length > 0) log(`Remembered the way through ${shared.join(", ")}, and shared it with other studios`);
  } catch {
    // It can be learned the next time.
  }
}
