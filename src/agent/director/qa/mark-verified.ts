import type { BridgeMessage } from "#common/operations/bridge-operations.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { wordsIn } from "#common/text/words-in.ts";
import { getTaskAtWork, type TaskFacts } from "#conversation/limits/task-facts.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { recordBridgeMilestoneVerdict } from "#projects/coder/bridge-plan-state.ts";
import { resetQaBounceStrikes } from "#projects/coder/qa-bounce-strikes.ts";
import { autoCheckMatchingMilestone, summarizePlanProgress } from "#projects/director/plan-checklist.ts";
import { recordDirectorQaResult, setDirectorStage } from "#projects/director/report/director-records.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { isSameFolder, isSameName } from "#projects/hub/project-names.ts";
import { judgeCheck } from "#workbench/studio/security/check-project.ts";
import type { DockedBrowserAgent } from "../../browser/core/contract.ts";
import { tickMilestone } from "../../tools/project-milestones.ts";
import { givesTurnBack } from "../../ide-bridge/bridge-messages.ts";
import { closeBridgeMessage } from "../../ide-bridge/bridge-methods.ts";
import { bounceScope, projectForTask } from "../../ide-bridge/bridge-state.ts";
import { evaluateActiveDirectorQaGate, isAtOtherSite, markDirectorQaTerminalVerdictEmitted } from "../director-mode.ts";
import { checkRelease } from "../release/check-release.ts";
import { triggerLiveServerDeployment } from "../release/live-release.ts";

interface Verdict {
  passed: boolean;
  /** The message that the check was about. */
  bugId?: string | undefined;
  milestoneId?: string | undefined;
  targetMilestone?: string | undefined;
  /** What was seen. */
  notes: string;
}

interface VerdictOutcome {
  isVerified: boolean;
  text: string;
}

/** Closes a check. What a coding program has built passes only if the pages that were read allow it. */
export async function markBugVerified(agent: DockedBrowserAgent, verdict: Verdict): Promise<VerdictOutcome> {
  // The owner may stop the task and turn to another company before all is written down.
  const { activeDirectorQaSession: session, projectInfo, currentUrl, activeProjectPath } = agent;
  const projectId = projectForTask(agent)?.id;
  const task = getTaskAtWork();
  const routeUrl = (!isAtOtherSite(agent) && currentUrl) || session?.targetUrl || currentUrl;
  const message = agent.bridgeMessages.find(({ id }) => id === (verdict.bugId || session?.signalId)) ?? (session ? undefined : findWaitingFix(agent));
  const ownMilestones = projectHub.findProject(projectId ?? "")?.checklist.map(({ step }) => step) ?? [];
  const milestone = milestoneMeant(verdict, { session, message, ownMilestones });
  const title = milestone.targetMilestone || "the fix";
  if (session && !session.isFixReadyQaSession) {
    if (message) await closeBridgeMessage(agent, message);
    return { isVerified: true, text: `✅ "${title}" is closed.` };
  }
  if (!verdict.passed) {
    recordDirectorQaResult(projectInfo, { passed: false, routeUrl });
    recordBridgeMilestoneVerdict({ verified: false, summary: verdict.notes.trim(), milestoneId: milestone.milestoneId, projectId });
    return { isVerified: false, text: `"${title}" stays open. Tell the coding program what is wrong with "send_bug_report", unless it knows already.` };
  }
  const { allowed, reasons } = evaluateActiveDirectorQaGate(agent);
  if (!allowed) {
    agent.logActivity("mark_bug_verified", `Blocked VERIFY_PASS for "${title}": ${reasons.join("; ")}`, { status: "blocked" });
    return { isVerified: false, text: `❌ "${title}" can't be marked as verified: ${reasons.join(" ")} Read these pages, and report what is broken with "send_bug_report".` };
  }

  if (agent.reportedQaRoutes.size > 0) {
    return { isVerified: false, text: `"${title}" can't be marked as verified: this check has found a fault. It is tested anew once the coding program has mended that.` };
  }

  const notes = verdict.notes.trim();
  const record = recordDirectorQaResult(projectInfo, { passed: true, routeUrl, notes, ...(message && { bugId: message.id }) });
  recordBridgeMilestoneVerdict({ verified: true, summary: notes, milestoneId: milestone.milestoneId, projectId });
  resetQaBounceStrikes(bounceScope(agent));
  await projectHub.finishAutopilotMilestone(projectId);
  // By now, another test may be running.
  markDirectorQaTerminalVerdictEmitted(agent, session);
  const masterPlan = { projectPath: projectInfo?.projectPath || activeProjectPath, relativePath: projectInfo?.masterPlanFile || "MASTER_PLAN.md" };
  const delivered = message && projectHub.getTurnBatonState(projectId).activeDirectiveId;
  const tickedInPlan = await tickMasterPlan(masterPlan, milestone, { projectId, delivered });
  const ticked = await tickOwnMilestone(projectId, milestone, delivered);
  await projectHub.followMasterPlan(projectId ?? "", { request: delivered });
  if (message) await closeBridgeMessage(agent, message);
  for (const settled of findSettled({ bridgeMessages: agent.bridgeMessages, projectInfo }, message)) await closeBridgeMessage(agent, settled);
  agent.logActivity("mark_bug_verified", `Verified "${title}"`, { url: routeUrl, details: notes });
  const { allPhasesComplete, hasPausedOrReviewBeforeLiveGate } = summarizePlanProgress({ masterPlanMarkdown: await readPlan(masterPlan) });
  const isLastOfPlan = allPhasesComplete && !record.bugs.some(({ status }) => status !== "fixed_and_verified");
  const release = isLastOfPlan && record.activeStage === "local_test_qa" && record.liveServerUrl
    ? await goLive(agent, { projectInfo, task, releaseMode: hasPausedOrReviewBeforeLiveGate ? "review_before_live" : record.releaseMode })
    : "";
  return { isVerified: true, text: [`✅ Verified: ${title}.`, tickedInPlan, ticked, release].filter(Boolean).join(" ") };
}

interface Tested {
  session: DockedBrowserAgent["activeDirectorQaSession"];
  message: BridgeMessage | undefined;
  ownMilestones: readonly string[];
}

/**
 * What was delivered is what was tested. The model may only say more exactly which of the milestones that the program names that is; or that the owner does,
 * where he has something tested that nobody has delivered. The studio's own milestones have names of their own, which a program may not know.
 */
function milestoneMeant(verdict: Verdict, { session, message, ownMilestones }: Tested): Pick<Verdict, "milestoneId" | "targetMilestone"> {
  const delivered = { milestoneId: session?.milestoneId || message?.milestoneId, targetMilestone: session?.signalTitle || message?.title };
  const named = session || message ? [...Object.values(delivered), message?.targetMilestone, message?.content] : [getTaskAtWork()?.ownersWords];
  const told = ` ${wordsIn(named.join(" ")).join(" ")} `;
  const names = (name: string) => told.includes(` ${wordsIn(name).join(" ")} `);
  const isTold = (name = "") => name !== "" && (names(name) || (ownMilestones.includes(name) && !ownMilestones.some(names)));
  return {
    milestoneId: isTold(verdict.milestoneId) ? verdict.milestoneId : delivered.milestoneId,
    targetMilestone: isTold(verdict.targetMilestone) ? verdict.targetMilestone : delivered.targetMilestone,
  };
}

/** What passes now has no fault of those that were reported before, and takes the place of what was delivered then. */
function findSettled({ bridgeMessages, projectInfo }: Pick<DockedBrowserAgent, "bridgeMessages" | "projectInfo">, { id = "", timestamp = Date.now() }: Partial<BridgeMessage> = {}): BridgeMessage[] {
  return bridgeMessages.filter((earlier) =>
    earlier.id !== id && earlier.timestamp <= timestamp && earlier.status !== "verified"
      && (earlier.type === "bug_report" || givesTurnBack(earlier)) && isOfProject(earlier, projectInfo));
}

/** The newest that a coding program has delivered and nobody has seen work. */
export function findWaitingFix({ bridgeMessages, projectInfo }: Pick<DockedBrowserAgent, "bridgeMessages" | "projectInfo">): BridgeMessage | undefined {
  return bridgeMessages.find((message) => givesTurnBack(message) && message.status !== "verified" && isOfProject(message, projectInfo));
}

function isOfProject({ projectPath }: BridgeMessage, project: DockedBrowserAgent["projectInfo"]): boolean {
  return !projectPath || !project?.projectPath || isSameFolder(projectPath, project.projectPath);
}

/** The studio's own milestones bear no numbers: the one that was handed over, or that the program names, is meant. */
async function tickOwnMilestone(
  projectId = "", { milestoneId = "", targetMilestone = "" }: Pick<Verdict, "milestoneId" | "targetMilestone">, delivered: string | undefined,
): Promise<string> {
  const project = projectHub.findProject(projectId);
  const names = [milestoneId, targetMilestone, project?.workspaceState.telemetry.activeMilestoneTitle ?? ""].filter(Boolean);
  // One that was done before is no reason to tick the next name's.
  const openFirst = project?.checklist.toSorted((one, other) => Number(one.status === "done") - Number(other.status === "done")) ?? [];
  const [milestone] = names.flatMap((name) => openFirst.find(({ id, step }) => name === id || isSameName(name, step)) ?? []);
  if (!milestone || milestone.status === "done") return "";
  // Its tick in the plan is of the same work.
  await projectHub.followMasterPlan(projectId, { request: delivered });
  return (await tickMilestone({ project, replyId: delivered }, milestone.id, "done")) ?? "";
}

interface PlanFile {
  projectPath: string;
  relativePath: string;
}

/** As it is now: others write in it as well. "" when there is none. */
async function readPlan({ projectPath, relativePath }: PlanFile): Promise<string> {
  const text = projectPath ? await getShellBridge()?.projectReadFile?.(projectPath, relativePath).catch(() => "") : "";
  return !text || text.startsWith("File not found:") ? "" : text;
}

interface TestedWork {
  projectId: string | undefined;
  /** The change of files that a coding program has delivered. */
  delivered: string | undefined;
}

/** Tells what came of it; "" when the plan has no such point. */
async function tickMasterPlan(
  file: PlanFile, { milestoneId, targetMilestone }: Pick<Verdict, "milestoneId" | "targetMilestone">, { projectId, delivered: request }: TestedWork,
): Promise<string> {
  const text = await readPlan(file);
  const { updatedMarkdown, markedPhaseTitle } = autoCheckMatchingMilestone(text, { milestoneId, phaseHint: targetMilestone });
  if (!markedPhaseTitle) return "";
  if (projectHub.isVyraWriteBlockedByTurnBaton(projectId)) return `"${markedPhaseTitle}" isn't ticked in ${file.relativePath} yet: a coding program is writing in the project.`;
  const content = text.includes("\r\n") ? updatedMarkdown.replaceAll("\n", "\r\n") : updatedMarkdown;
  const { changeBegin, changeEnd, projectsWriteFile } = getShellBridge() ?? {};
  const cwd = file.projectPath;
  const title = projectHub.findProject(projectId ?? "")?.workspaceState.telemetry.activeMilestoneTitle ?? markedPhaseTitle;
  // Once the work is taken back, its tick goes with it.
  const begun = request ? await changeBegin?.({ cwd, request, chat: "", title, only: [file.relativePath] }).catch(() => null) : null;
  const written = await projectsWriteFile?.({ ...file, content });
  if (begun?.ok) await changeEnd?.({ cwd, begun: begun.begun }).catch(() => {});
  return written?.ok
    ? `"${markedPhaseTitle}" is ticked in ${file.relativePath}.`
    : `"${markedPhaseTitle}" could not be ticked in ${file.relativePath}${written ? `: ${written.error}` : ""}.`;
}

interface Release extends Pick<DockedBrowserAgent, "projectInfo"> {
  task: TaskFacts | null;
  releaseMode: "review_before_live" | "full_auto_to_live";
}

async function goLive(agent: DockedBrowserAgent, { projectInfo, task, releaseMode }: Release): Promise<string> {
  const folder = projectInfo?.projectPath ?? "";
  const standing = releaseMode === "full_auto_to_live" ? judgeCheck(await checkRelease(agent, folder).catch(() => null)) : null;
  // The check takes a while. After a stop nothing goes live by itself, least of all the project that the owner has turned to.
  if (standing && !standing.isBlocked && getTaskAtWork() === task) {
    return triggerLiveServerDeployment(agent, "All phases of the plan are verified", { standing })
      .catch((error: unknown) => {
        setDirectorStage(projectInfo, "awaiting_live_approval");
        return `All phases of the plan are verified, but the order to go live did not get through. ${reasonOf(error)}`;
      });
  }
  setDirectorStage(projectInfo, "awaiting_live_approval");
  const against = standing ? ` It did not go live by itself. ${standing.text}` : "";
  return `All phases of the plan are verified on the test server: you can push it live.${against}`;
}
