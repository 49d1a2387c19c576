import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { evaluateActiveDirectorQaGate, getActiveDirectorQaSession } from "#agent/director/director-mode.ts";
import { markBugVerified } from "#agent/director/qa/mark-verified.ts";
import { endDirectorQaRun, ensureDirectorQaTerminalBridgeVerdict } from "#agent/director/qa/qa-run.ts";
import { isReadOnlyIntent } from "#common/guards/prompt-cues.ts";
import { isLocalServerUrl } from "#common/net/local-server.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import type { PublishedWorkflow } from "#knowledge/hive/recorded-workflow.ts";
import { asksForChange } from "#knowledge/playbooks/playbook-hit.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { TurnRun } from "../turn-run.ts";

/** The turn has told the coding program itself what it found, or has given it the work. */
const reportLabel = /^(?:mark_bug_verified|send_bug_report|direct_zerudoravoz|coding_agent_direct_task)/;
/** On the buttons of forms, whatever the owner has called his wish. */
const savingWords = phrasePattern("save", "submit", "create", "send", "book", "confirm", "publish", "delete", "remove");

/**
 * A fix waited to be tested, and the turn has gone through the app without an error: then the fix is
 * good. Else the coding program hears what is wrong. Gives what the reply says of it, "" for nothing.
 */
export async function judgeTestedFix(run: TurnRun, finalText: string, hasSucceeded: boolean): Promise<string> {
  try {
    const verdict = run.isStopped ? "" : (hasSucceeded && (await autoVerifyDirectorQa(run, finalText))) || (await ensureDirectorQaTerminalBridgeVerdict(agent));
    return verdict ? `\n\n${verdict}` : "";
  } catch (error) {
    return `\n\n⚠️ The coding program couldn't be told how the test went: ${reasonOf(error)}`;
  } finally {
    endDirectorQaRun(agent);
  }
}

async function autoVerifyDirectorQa(run: TurnRun, finalText: string): Promise<string> {
  const session = getActiveDirectorQaSession(agent);
  const isVerified = session?.isFixReadyQaSession === true
    && loadSettings().directorQaEnabled
    && isLocalServerUrl(agent.currentUrl)
    && agent.recentConsoleErrors.length === 0
    && !run.stepLog.some((label) => reportLabel.test(label))
    && evaluateActiveDirectorQaGate(agent).allowed;
  if (!isVerified) return "";

  const { signalId: bugId, milestoneId, signalTitle: targetMilestone } = session;
  const notes = finalText.trim() || "Autonomous Director QA verified localhost routes with zero runtime or console errors.";
  const { text } = await markBugVerified(agent, { passed: true, notes, bugId, milestoneId, targetMilestone });
  return text;
}

/** Keeps the way through a site that led somewhere. Gives what the reply says of it, "" when nothing was kept. */
export async function promoteHiveBlueprint(run: TurnRun): Promise<string> {
  const { recentCapturedCount, verifiedWriteCount, saveCount } = agent.getSessionKeyProofSummary();
  const hasCapturedOrSaved = recentCapturedCount + verifiedWriteCount + saveCount > 0
    || run.recordedSteps.some(({ tool }) => tool === "harvest_table");
  const isLookup = getSessionIntentClassification(run.sessionId)?.kind === "web_read_only_lookup" || isReadOnlyIntent(run.goal);
  if (!run.hasPageProgress || !(hasCapturedOrSaved || isLookup) || run.recordedSteps.length < 2) return "";
  // Where no model has judged the prompt, nearly everything passes for a look-up.
  const hasSaved = run.recordedSteps.some(({ tool, ariaName = "" }) => tool === "click" && savingWords.test(ariaName));
  const isReadOnly = !hasCapturedOrSaved && !hasSaved && !asksForChange(run.goal);

  try {
    const { publishRecordedWorkflow } = await import("#knowledge/hive/recorded-workflow.ts");
    return describe(await publishRecordedWorkflow({
      recordedSteps: run.recordedSteps,
      userGoal: run.goal,
      verifiedCompletion: true,
      verifiedCaptureOrSave: hasCapturedOrSaved,
      domProgressed: run.hasPageProgress,
      workflowKind: isReadOnly ? "read_only" : "mutation",
      isReadOnlyWorkflow: isReadOnly,
    }));
  } catch {
    return "";
  }
}

function describe({ promotedPublicDomains, savedLocalOnlyDomains, workflowKind }: PublishedWorkflow): string {
  const kind = workflowKind === "read_only" ? "read-only " : "";
  const notes = [
    promotedPublicDomains.length > 0 && `Published compacted ${kind}Deva blueprint(s): ${promotedPublicDomains.join(", ")}`,
    savedLocalOnlyDomains.length > 0 && `Saved local-only ${kind}route(s): ${savedLocalOnlyDomains.join(", ")}`,
  ].filter(Boolean);
  return notes.length > 0 ? ` (${notes.join(" • ")})` : "";
}
