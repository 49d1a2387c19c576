import { projectAtWork } from "#agent/task/take-task-facts.ts";
import { oneLine } from "#common/text/one-line.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { getOwnersTask, getPinnedGoal, getTurnSessionId, isPinnedAnswer } from "#conversation/session/session-prompts.ts";
import { isProjectOpen } from "../accounts/active-workspace.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";

const longestGoal = 180;
const anyProject = /(?<!\p{L})(?:proje[ck]t|proyecto|projet|progett|projeto|проект)/iu;
const workOnCode = /(?<!\p{L})(?:bugs?|build|code|debug|fix|implement|mend|refactor|repair|tests?)(?!\p{L})/iu;
const webTasks = new Set(["web_read_only_lookup", "web_data_harvest"]);

/** What goes for whatever page is in front. A request says it once, however many readings it holds. */
export function pageNotes(agent: DockedBrowserAgent): string {
  const notes = [workspaceLine(agent)];
  // Nothing is pressed in a page that wants to see a person.
  if (!agent.isWebviewChallengeScreen()) notes.push(mouseNote(agent.lastElementBoundingBoxes.length));
  return notes.join("\n");
}

/** What the browser works for: the project, or what the owner wants from the web beside it. */
function workspaceLine(agent: DockedBrowserAgent): string {
  const { projectName, activeTaskGoal } = agent.getActiveProjectIdentityLock();
  const sessionId = getTurnSessionId();
  const task = getSessionIntentClassification(sessionId)?.kind;
  // "Look this error up and fix it" begins in the web, and is the project's business all the same.
  const wanted = getOwnersTask(sessionId);
  const isForProject = workOnCode.test(wanted) || anyProject.test(wanted) || wanted.toLowerCase().includes(projectName.toLowerCase());
  if (isProjectOpen(agent) && task && webTasks.has(task) && !isForProject) {
    return `[🛡️ ACTIVE WORKSPACE CONTEXT]: Web Research & Media/Email Task on ${agent.currentUrl} (Background Coding Project "${projectName}" is paused — focus 100% on the user's current task!)`;
  }
  // The project's last task may have been another chat's.
  const goal = oneLine((isPinnedAnswer(sessionId) && getPinnedGoal(sessionId)) || wanted || activeTaskGoal).slice(0, longestGoal);
  return `${lockLine(agent)}${goal && ` | Current Task="${goal}"`}`;
}

function lockLine(agent: DockedBrowserAgent): string {
  const { projectName, companyName, projectPath } = agent.getActiveProjectIdentityLock();
  const project = isProjectOpen(agent) ? `Project="${projectName}" | Company="${companyName}" | Path="${projectAtWork()?.path || projectPath}"` : `No project is open | Company="${companyName}"`;
  return `[🛡️ ACTIVE PROJECT & COMPANY LOCK]: ${project}`;
}

function mouseNote(badges: number): string {
  return `[🟢 NATIVE GREEN-DOT MOUSE & [#ID] CLICK ENGINE READY (${badges} [#ID] badges on screen)]: Hardware-level sendInputEvent mouse clicks are 100% active and NEVER blocked by Facebook or any website. NEVER claim script execution or top-bar icons are restricted! Call <vyra_action>{"tool":"click","target":"Messenger"}</vyra_action> or <vyra_action>{"tool":"click","target":"#1"}</vyra_action> to move the Green Dot and click.`;
}
