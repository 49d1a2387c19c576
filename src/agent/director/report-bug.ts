import { createId } from "#common/ids.ts";
import type { NewBridgeMessage } from "#common/operations/bridge-operations.ts";
import { getTaskAtWork } from "#conversation/limits/task-facts.ts";
import { recordBridgeMilestoneVerdict } from "#projects/coder/bridge-plan-state.ts";
import { withProgramsTurn } from "#projects/coder/programs-turn.ts";
import { recordQaBounceStrike } from "#projects/coder/qa-bounce-strikes.ts";
import { canonicalizeQaRoute } from "#projects/director/qa/qa-routes.ts";
import { upsertDirectorBug } from "#projects/director/report/director-records.ts";
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import { postBridgeMessage } from "../ide-bridge/bridge-methods.ts";
import { hasCodingProgram, programForTask } from "../ide-bridge/bridge-programs.ts";
import { bounceScope, projectForTask } from "../ide-bridge/bridge-state.ts";
import { emitDirectorVoiceCallout } from "./director-mode.ts";
import { noteFault } from "./found-faults.ts";

interface BugReport extends Pick<NewBridgeMessage, "code" | "targetMilestone" | "blueprintReference" | "truthPlanDeviation" | "reproductionSteps"> {
  title: string;
  content: string;
  url: string;
  /** Those that the page had at some time; the agent's newest ones when left out. */
  consoleErrors?: readonly string[];
  /** How often the control was tried, where the ledger counts that. */
  attempts?: number;
  /** The owner finds it in DIRECTOR_REPORT.md, unless this is false. */
  isLedgered?: boolean;
}

export interface ReportedBug {
  strikes: number;
  maxStrikes: number;
  /** What the owner has to decide: the coding program had its tries, and heard nothing more. "" while it goes on. */
  escalation: string;
  /** The owner finds it in DIRECTOR_REPORT.md, which a project without a folder doesn't have. */
  isInReport: boolean;
}

/** The owner has his app tested, and no coding program has tried anything. */
const nobodysWork = { consecutiveStrikes: 1, maxStrikes: 3, escalatedToHuman: false, escalationReportMarkdown: "" };

/** Tells the coding program of a fault. However many a check finds, they are one rejection of its work. */
export async function reportBug(agent: DockedBrowserAgent, report: BugReport): Promise<ReportedBug> {
  const { attempts, isLedgered = true, ...message } = report;
  const consoleErrors = [...(report.consoleErrors ?? agent.recentConsoleErrors)];
  const { activeDirectorQaSession: session, projectInfo } = agent;
  const isRejection = session?.isFixReadyQaSession || hasCodingProgram(agent);
  const { consecutiveStrikes: strikes, maxStrikes, escalatedToHuman, escalationReportMarkdown } = !isRejection ? nobodysWork : recordQaBounceStrike({
    // A model calls the milestone of one delivery differently each time.
    scopeKey: `${bounceScope(agent)}::${(session ? session.milestoneId : report.targetMilestone) || "active_milestone"}`,
    mode: projectForTask(agent)?.workspaceState.executionMode ?? "director",
    failureSummary: report.title,
    consoleOrCompilerDetails: consoleErrors.slice(0, 3).join(" | ") || report.content,
    runId: session?.signalId ?? idOfTurn(),
  });
  if (session?.isFixReadyQaSession) {
    recordBridgeMilestoneVerdict({ verified: false, summary: report.title, milestoneId: session.milestoneId, projectId: projectForTask(agent)?.id });
  }
  agent.reportedQaRoutes.add(canonicalizeQaRoute(report.url));
  const bug = { title: report.title, routeUrl: report.url, strikes: attempts ?? strikes };
  noteFault({ title: report.title, url: report.url, isEscalated: escalatedToHuman });
  if (escalatedToHuman) {
    const escalation = escalationReportMarkdown || "Escalated after 3 strikes";
    const { projectPath } = upsertDirectorBug(projectInfo, { ...bug, errorSummary: (report.content || escalation).slice(0, 320), escalated: true });
    return { strikes, maxStrikes, escalation, isInReport: projectPath !== "" };
  }
  let isInReport = false;
  const send = async () => {
    const [posted] = await postBridgeMessage(agent, { ...message, sender: "daravor", type: "bug_report", consoleErrors, status: "open" });
    if (isLedgered) isInReport = upsertDirectorBug(projectInfo, { ...bug, errorSummary: report.content || report.title, bridgeMessageId: posted?.id }).projectPath !== "";
  };
  const handOver = { projectId: projectForTask(agent)?.id, summary: report.title, fullPayload: report.content };
  await (programForTask(agent).isThere ? withProgramsTurn(handOver, send) : send());
  return { strikes, maxStrikes, escalation: "", isInReport };
}

/** Tells the owner aloud what was found, and who has to do something about it now. */
export function sayReported(
  agent: DockedBrowserAgent,
  found: string,
  { escalation }: Pick<ReportedBug, "escalation">,
  sent = "I sent the bug report to the coding agent over the Bridge to fix.",
): void {
  const missing = hasCodingProgram(agent) ? "" : "No coding program is connected to mend it.";
  emitDirectorVoiceCallout(`${found} ${escalation ? "The coding agent has failed at this three times: now it needs your decision." : missing || sent}`, Boolean(escalation));
}

const turnIds = new WeakMap<object, string>();

/** The owner may have all faults of his app reported at once, without any delivery to test. */
function idOfTurn(): string | undefined {
  const turn = getTaskAtWork();
  if (!turn) return undefined;
  const id = turnIds.get(turn) ?? createId("turn");
  turnIds.set(turn, id);
  return id;
}
