/*
 * Counts how often in a row the same click or typing left the page as it was, and reports the
 * control as a bug at the third time. The count is kept on the agent in idleControl, with the name
 * and page of the step before. The page read after a step must be in lastAuditedPage before
 * watchControls runs, which uses it up. What reportBug gives back then shapes the log entry and
 * the spoken callout.
 */
import { oneLine } from "#common/text/one-line.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { DockedBrowserAgent, WritableAgent } from "../../browser/core/contract.ts";
import type { DirectorFields } from "../director-fields.ts";
import { markDirectorQaTerminalVerdictEmitted } from "../director-mode.ts";
import { reportBug, sayReported } from "../report-bug.ts";
import { resolveDirectorSpokenSectionInfo } from "./spoken-sections.ts";

const mostAttempts = 3;
const code = "UI_UNRESPONSIVE_AFTER_3_ATTEMPTS";

interface UnresponsiveControl {
  tool: string;
  target: string;
  attempts: number;
}

/** To be told of each step of a check. A control that did nothing three times in a row is a fault of the app. */
export async function watchControls(agent: WritableAgent<DirectorFields>, { tool, ...parameters }: AgentAction, label = ""): Promise<void> {
  const target = label || actionText({ tool, ...parameters }, "target", "text");
  // Any other tool gets no name, so such a step between two clicks ends the run, though its page
  // still serves for the next comparison.
  const name = tool === "click" || tool === "type" ? `${tool} ${target}` : "";
  const page = agent.lastAuditedPage;
  // A step that doesn't end with a reading of the page tells nothing.
  agent.lastAuditedPage = "";
  const { name: nameBefore, page: pageBefore, attempts: attemptsBefore } = agent.idleControl;
  const isIdle = name !== "" && page !== "" && page === pageBefore;
  // With page P read before, three clicks on Save that all end at P give 1, 2 and 3. Another
  // control on P starts at 1, and a changed or unread page gives 0.
  const attempts = isIdle ? (name === nameBefore ? attemptsBefore : 0) + 1 : 0;
  // 3 % 3 is 0, so after a report the same control needs three more idle tries for the next one.
  agent.idleControl = { name, page, attempts: attempts % mostAttempts };
  if (attempts === mostAttempts) await emitUnresponsiveUiBugReport(agent, { tool, target, attempts });
}

/** Gives the bug's title. */
async function emitUnresponsiveUiBugReport(agent: DockedBrowserAgent, { tool, target, attempts }: UnresponsiveControl): Promise<string> {
  const url = agent.currentUrl || "unknown_url";
  const title = `[${code}] ${tool} on "${target}" produced zero URL/DOM change after ${attempts} network-settled attempts`;
  const errors = agent.recentConsoleErrors.slice(0, 5).map((error) => `\n  - ${error}`).join("");
  const content = [
    `• Error Code: ${code}`,
    `• Route Tested: ${url}`,
    `• Unresponsive Control: ${tool}("${target}")`,
    `• Settle Verification: each of the ${attempts} attempts waited for network idle of the page's server-component and XHR requests, as the desktop shell's request monitor reports it, plus 350 ms of quiet DOM.`,
    `• Console / Runtime Errors:${errors || " None emitted (handler may be unwired, prevented, or missing state transition)."}`,
  ].join("\n");
  // Held before the wait, so that the verdict goes to the session in which the fault was found.
  const session = agent.activeDirectorQaSession;
  const reported = await reportBug(agent, { code, title, content, url, attempts });
  markDirectorQaTerminalVerdictEmitted(agent, session);
  agent.logActivity("send_bug_report", `${reported.escalation ? "Kept back" : "Dispatched"} ${code} bug_report on ${url}: "${oneLine(target)}"`, { url, details: content });
  const { spokenName } = resolveDirectorSpokenSectionInfo(agent, url);
  sayReported(agent, `Found an unresponsive UI bug on section ${spokenName} while testing ${target}.`, reported);
  return title;
}
