import { hasChangedFiles } from "#agent/task/changed-files.ts";
import { checkedLinks } from "#agent/browser/actions/given-links.ts";
import { leaveFormsToNext, settleLeftForms } from "#agent/browser/actions/left-in-forms.ts";
import { nameLeftQuestion, tellLeftQuestion } from "#agent/browser/actions/left-question.ts";
import { codeAskedAt } from "#agent/browser/sign-in/code-asked-at.ts";
import { tellNamedButtons } from "#agent/browser/actions/named-buttons.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { factsOfTool } from "#common/tools/all-tools.ts";
import { planFileNames } from "#common/projects/new-project-record.ts";
import { writtenDocumentsIn } from "#common/tools/written-documents.ts";
import { fileName } from "#common/text/file-name.ts";
import { someNames } from "#common/text/some-names.ts";
import { layMissionAside } from "#conversation/ledger/mission-lifecycle.ts";
import { getMissionLedger, keepLedgerWithChat } from "#conversation/ledger/mission-ledger.ts";
import { takeOpenedApps } from "#conversation/limits/opened-apps.ts";
import { takeNewDownloads } from "#conversation/limits/task-downloads.ts";
import { evictToColdStorage } from "#conversation/memory/cold-eviction.ts";
import { chatStore, findSession, stoppedReply } from "#conversation/session/chat-store.ts";
import { reportLessons } from "#knowledge/lessons/lesson-hints.ts";
import { shareTeachersWay } from "#knowledge/lessons/share-teachers-way.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { takeNewXRayProposal } from "#workbench/xray/xray-scope.ts";
import { lastTurnIn, waitedForYes } from "../context/previous-steps.ts";
import { leaveQueue } from "../relay/queued-task.ts";
import { joinTexts } from "../replies/shown-text.ts";
import { endVisit } from "../sessions/visit-project.ts";
import { settleTaskCutOffIn } from "../stop/cut-off-task.ts";
import { settleLeftUndone } from "../stop/left-undone.ts";
import { isCorrected } from "../stop/work-in-chat.ts";
import type { TurnRun } from "../turn-run.ts";
import { judgeTestedFix, keepLearnedWay } from "./after-turn-checks.ts";
import { endTask } from "./end-task.ts";
import { findOpenSignIn, mayAskForSignIn } from "./open-sign-in.ts";
import { showChangedApp } from "./show-changed-app.ts";
import { openFault } from "./shown-deeds.ts";

export interface TurnEnding {
  text: string;
  /** What of it no reply has said as its text. */
  lastWords?: string;
  error?: string;
  /** The model has reported the whole task done. */
  isTaskFinished?: boolean;
  /** The model waits for an answer, or was cut short. */
  isUnfinished?: boolean;
}

const mostFiles = 3;
const emptyReply = "The model sent an empty reply. Send the prompt again, or choose another model.";

/** Puts the reply as it will stand. Gives its text. */
export async function finishTurn(run: TurnRun, ending: TurnEnding): Promise<string> {
  const told = joinTexts(run.answer, ending.text);
  const doubt = run.isStopped ? "" : run.doubt;
  const openedApps = takeOpenedApps(run.sessionId);
  const savedFiles = told ? takeNewDownloads(run.sessionId) : [];
  const fault = run.isStopped ? "" : openFault(run);
  const untoldFault = run.isUncompared ? fault : "";
  const signIn = run.isStopped ? null : await findOpenSignIn();
  const namedButtons = run.isStopped ? "" : tellNamedButtons(dockedBrowserAgent, run.sessionId, { text: ending.text, isQuestion: ending.isUnfinished === true, steps: run.stepLog, ...(signIn && { signInButton: signIn.button }) });
  const notes = [run.isStopped ? "" : run.openRejection, doubt, untoldFault && `⚠️ ${untoldFault}`, told && untoldFiles(savedFiles, told), told && openCard(run, told), namedButtons, await settleForms(run), await run.learnedRules];
  const said = notes.reduce<string>((text, note) => joinTexts(text, note), told);
  const answer = said || (run.isStopped ? stoppedReply : "");
  const error = run.isStopped ? undefined : (ending.error ?? (answer ? undefined : emptyReply));
  const hasSucceeded = !run.isStopped && !error && !ending.isUnfinished && !run.openRejection && !doubt && !untoldFault;
  // An honest answer ends its task all the same, but nobody shall learn from it how that is done.
  const hasWorked = hasSucceeded && !fault;
  dockedBrowserAgent.endLearnedWay(hasWorked);
  tellLessons(run, hasWorked);
  layMissionAside(run.sessionId);
  endVisit(run, { waitsForSignIn: signIn !== null });
  if (hasSucceeded) await Promise.all([endTask(run, answer), leaveQueue(run)]);
  if (hasSucceeded && run.stepLog.length > 0) settleTaskCutOffIn(run.sessionId);
  settleLeftUndone(run);
  const leftUndone = run.isStopped && run.stepLog.at(-1)?.includes(waitedForYes) ? nameLeftQuestion(run.sessionId) : "";
  const files = [...savedFiles, ...writtenDocuments(run)];
  const written = run.task.project ? run.stepLog.filter(hasWrittenFile) : [];
  const hasWritten = written.length > 0 || hasChangedFiles(run.task);
  // No page shows a letter.
  if (written.length > writtenDocumentsIn(written).length) showChangedApp(dockedBrowserAgent, run.sessionId);
  const asksToSignIn = signIn && mayAskForSignIn(run, answer, signIn) ? signIn.waitsFor : undefined;
  if (asksToSignIn) codeAskedAt.set(run.sessionId, asksToSignIn === "code" ? dockedBrowserAgent.currentUrl : "");
  const xrayScopeProposal = takeNewXRayProposal(run.sessionId);
  const links = checkedLinks(dockedBrowserAgent, run.task, answer);
  chatStore.patchMessage(run.sessionId, run.replyId, {
    content: answer,
    isStreaming: undefined,
    liveStepStatus: undefined,
    reasoningDurationMs: Date.now() - run.startedAt,
    ...(run.usage && { tokenUsage: run.usage }),
    ...(error && { error }),
    ...(links && { checkedLinks: links }),
    ...(asksToSignIn && { asksToSignIn }),
    ...(hasWritten && { hasWritten, writtenIn: run.task.project?.id }),
    ...(files.length > 0 && { savedFiles: files }),
    ...(openedApps.length > 0 && { openedApps }),
    ...(run.isStopped && said && { isStopped: true }),
    ...(leftUndone && { leftUndone }),
    ...(xrayScopeProposal && { xrayScopeProposal }),
  });
  const text = answer + (await judgeTestedFix(run, ending.text, hasSucceeded));
  if (text !== answer) chatStore.patchMessage(run.sessionId, run.replyId, { content: text });
  // It may wait for the exchange, and nobody shall wait with it.
  if (hasWorked) void keepLearnedWay(run);
  if (ending.isTaskFinished) archiveFinishedTask(run, text);
  keepLedgerWithChat(run.sessionId);
  if (run.task.model.provider === "local") localModelHost.scheduleIdleOllamaVramUnload();
  return text || (error ?? "");
}

/** Of a form that is still being filled in as he now wants it, he need not read. */
async function settleForms(run: TurnRun): Promise<string> {
  if (!isCorrected(run)) return settleLeftForms(dockedBrowserAgent, run.task, run);
  leaveFormsToNext(run.task, run);
  return "";
}

/** `write_code_file "index.html"`, and nothing behind it of what went wrong. */
function hasWrittenFile(step: string): boolean {
  const [, tool = ""] = /^(\w+)(?: ".*")?$/s.exec(step) ?? [];
  const { effect, files } = factsOfTool(tool) ?? {};
  return (effect === "changes" && (files === "writes" || files === "edits")) || tool === "git_rollback_checkpoint";
}

/** What he has had written to read it: in the project's files, only a programmer would look for it. */
function writtenDocuments({ stepLog, task: { project } }: TurnRun): string[] {
  const documents = writtenDocumentsIn(stepLog).filter((name) => !planFileNames.some((plan) => plan === name));
  return project ? [...new Set(documents)].slice(-mostFiles).map((name) => `${project.path}/${name}`) : [];
}

/** Without its name, the owner doesn't find a file that was fetched for him. */
function untoldFiles(savedFiles: readonly string[], told: string): string {
  const paths = savedFiles.filter((path) => !told.includes(fileName(path)));
  return paths.length > 0 ? `Saved as ${someNames(paths.map((path) => `\`${path}\``), mostFiles)}` : "";
}

/** He has only asked about a card, and that took it away. */
function openCard({ sessionId, history, atWork, isStopped, lastDeed }: TurnRun, told: string): string {
  const wasAsked = atWork?.isCutShort && lastTurnIn(history)?.executedActions?.at(-1)?.includes(waitedForYes);
  return wasAsked && !isStopped && !lastDeed ? tellLeftQuestion(sessionId, told) : "";
}

/** What the exchange may know of the turn. Nothing waits for it. */
function tellLessons({ teacher, recordedSteps, goal, task, openRejection }: TurnRun, hasSucceeded: boolean): void {
  if (hasSucceeded || openRejection) reportLessons(hasSucceeded);
  if (!hasSucceeded || !teacher) return;
  const steps = recordedSteps.slice(teacher.recordedBefore);
  void shareTeachersWay({ steps, goal, localModel: task.model.model, teacherModel: teacher.model });
}

/** A finished task keeps its end at hand; the model finds the rest again when it matters. */
function archiveFinishedTask({ sessionId }: TurnRun, finalSummaryText: string): void {
  const session = findSession(sessionId);
  if (session?.messages) void evictToColdStorage({ session, ledger: getMissionLedger(sessionId), finalSummaryText });
}
