import { pressesButton } from "#agent/browser/actions/press/press-of-step.ts";
import { outcomeShown, type StepResult } from "#agent/browser/actions/step-result.ts";
import { stepSoFar } from "#agent/browser/actions/step-so-far.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { runsOf } from "#agent/tools/unproven-changes.ts";
import { isFreeCommand } from "#common/guards/programs/free-commands.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { oneLine } from "#common/text/one-line.ts";
import { shorten } from "#common/text/shorten.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { browserToolFacts } from "#common/tools/browser-tools.ts";
import { stepInWords } from "#common/tools/step-in-words.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { stepLabel, stepNote } from "../loop/step-label.ts";
import type { TurnRun } from "../turn-run.ts";

const [longestCommand, longestNote, longestAnswer] = [80, 400, 300];

const endings: Record<StepResult["outcome"], string> = {
  done: "done", failed: "failed", refused: "refused, so it was not done", denied: "the owner said no, so it was not done", stopped: "broken off",
};

/** What the page showed before a step. */
export interface PageBefore {
  url: string;
  alerts: readonly string[];
  text: string;
  /** By `performance.now()`. */
  at: number;
}

/** To be told of each step that the turn has done. */
export async function noteDeed(run: TurnRun, action: AgentAction, result: StepResult, before: PageBefore): Promise<void> {
  if (action.tool === "finish_task") return;
  const { outcome, target } = result;
  const isInPage = action.tool in browserToolFacts;
  run.hasBrowsed ||= isInPage;
  run.hasLooked ||= outcome === "done";
  const isDeed = factsOfTool(action.tool)?.effect === "changes" && !(await onlyReads(action));
  const { currentUrl, currentVisibleAlerts, pageDialogs, activeTabId } = dockedBrowserAgent;
  // A text that was only typed in has reached nobody yet.
  const isSent = isDeed && (action.tool !== "type" || pressesButton(action));
  // While a dialog is open, the page stands still, and nobody reads it.
  const dialog = pageDialogs.get(activeTabId)?.message;
  const alerts = isInPage ? [...currentVisibleAlerts, ...(dialog ? [dialog] : [])] : [];
  const newAlerts = alerts.filter((alert) => !before.alerts.includes(alert));
  // A form that refuses the same thing twice says so in the same words.
  const standing = isSent && newAlerts.length === 0 ? alerts : [];
  const hasSent = !isInPage || stepSoFar(run.task).hasSent !== "no";
  // What came of it stands first: of a long turn, only the beginning of each step is shown.
  run.shownSteps.push([
    `${endings[outcomeShown(result)]}: ${isDeed ? stepNote(action, target, longestNote) : escapeOutsideText(stepLabel(action, target))}`,
    isSent && !hasSent && outcome === "done" && "The page has sent nothing with it",
    newAlerts.length > 0 && !result.turnedDown && `The page then says: ${quoted(newAlerts.join(" / "))}`,
    standing.length > 0 && `The page still says: ${quoted(standing.join(" / "))}`,
    result.turnedDown,
    isDeed && (!isInPage || outcome !== "done") && `It answers: ${quoted(result.text)}`,
  ].filter(Boolean).join(". "));
  if (!isSent || isOvertaken(action, result, before)) return;
  run.hasDone ||= outcome === "done" && !result.turnedDown;
  run.hasChanged ||= outcome === "done" && !isInPage;
  // Another page greets whoever comes with notices of its own.
  run.hasHeardPage ||= alerts.length > 0 && currentUrl === before.url;
  const deed = { label: escapeOutsideText(stepLabel(action, target)), outcome: outcomeShown({ ...result, ran: undefined }), turnedDown: result.turnedDown };
  if (!isStillOpen(run.lastDeed) || deed.outcome !== "done" || hasSent || deed.label === run.lastDeed?.label) run.lastDeed = deed;
}

/** The owner has done it himself meanwhile, or led the page elsewhere. */
export function isOvertaken({ tool }: AgentAction, { outcome }: StepResult, before: Pick<PageBefore, "at">): boolean {
  return tool in browserToolFacts && outcome === "failed" && dockedBrowserAgent.handedBackAt > before.at;
}

/** Whoever closes a message, or goes back, has put nothing right. What couldn't be pressed may have been pressed elsewhere. */
function isStillOpen(deed: TurnRun["lastDeed"]): boolean {
  return deed?.outcome === "denied" || deed?.turnedDown !== undefined;
}

/** Some tools may change something, but not with every call. */
async function onlyReads(action: AgentAction): Promise<boolean> {
  if (action.tool === "run_local_script") return isFreeCommand(actionText(action, "command", "filePath", "target"));
  if (action.tool !== "call_official_api") return false;
  const { deedAtService } = await import("#agent/browser/actions/guards/service-deed.ts");
  return deedAtService(action).reading !== null;
}

function quoted(text: string): string {
  return JSON.stringify(escapeOutsideText(shorten(oneLine(firstCharacters(text, 2 * longestAnswer)), longestAnswer)));
}

/** Then a stray press that was held back leaves nothing undone. */
function onlyLooks({ sessionId, task }: TurnRun): boolean {
  const intent = getSessionIntentClassification(sessionId);
  return task.executionMode === "plan" || (intent?.kind === "web_read_only_lookup" && intent.isReadOnly && intent.source !== "offline_fallback");
}

/** What has gone wrong last and was not put right: true, whatever the answer says. "" for nothing. */
export function openFault(run: TurnRun): string {
  const { lastDeed, task } = run;
  if (lastDeed?.outcome === "denied") return `You said no to this, so it was not done: ${stepInWords(lastDeed.label, false)}.`;
  if (lastDeed?.outcome === "refused") return onlyLooks(run) ? "" : `This was held back, so it was not done: ${stepInWords(lastDeed.label, false)}.`;
  if (lastDeed?.turnedDown) return `This did not work: ${stepInWords(lastDeed.label, false)}. ${lastDeed.turnedDown}`;
  if (lastDeed && lastDeed.outcome !== "done") return `This did not work: ${stepInWords(lastDeed.label, false)}.`;
  const lastRun = runsOf(task).at(-1);
  return lastRun?.hasPassed === false ? `“${escapeOutsideText(shorten(lastRun.command, longestCommand))}” has failed, and has not passed since.` : "";
}
