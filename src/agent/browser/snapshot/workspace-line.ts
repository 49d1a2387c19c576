/*
 * Tells the model what the browser works for, from the agent's project lock and the kind of task
 * found for the session. An open project and one of the two web kinds together give a research
 * line; otherwise `workspaceLine` extends what `lockLine` writes with the current goal.
 */
import { oneLine } from "#common/text/one-line.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { isProjectOpen } from "../accounts/active-workspace.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

const longestGoal = 180;
const webTasks = new Set(["web_read_only_lookup", "web_data_harvest"]);

/**
 * Without an open project just the company is named, whatever name and path the lock still holds.
 */
export function lockLine(agent: DockedBrowserAgent): string {
  const { projectName, companyName, projectPath } = agent.getActiveProjectIdentityLock();
  const project = isProjectOpen(agent) ? `Project="${projectName}" | Company="${companyName}" | Path="${projectPath}"` : `No project is open | Company="${companyName}"`;
  return `[🛡️ ACTIVE PROJECT & COMPANY LOCK]: ${project}`;
}

/** What the browser works for: the project, or what the owner wants from the web beside it. */
export function workspaceLine(agent: DockedBrowserAgent, url: string): string {
  const { projectName, activeTaskGoal } = agent.getActiveProjectIdentityLock();
  const task = getSessionIntentClassification(getTurnSessionId())?.kind;
  if (isProjectOpen(agent) && task && webTasks.has(task)) {
    return `[🛡️ ACTIVE WORKSPACE CONTEXT]: Web Research & Media/Email Task on ${url} (Background Coding Project "${projectName}" is paused — focus 100% on the user's current task!)`;
  }
  // Made one line before the cut, so the limit counts what is shown. An empty goal adds nothing,
  // not even the separator.
  const goal = oneLine(activeTaskGoal).slice(0, longestGoal);
  return `${lockLine(agent)}${goal && ` | Current Task="${goal}"`}`;
}
