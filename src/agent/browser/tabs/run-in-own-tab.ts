import { chatStore } from "#conversation/session/chat-store.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { resultOf, type StepResult } from "../actions/step-result.ts";
import { withPage, type ToolHandler, type ToolStep } from "../actions/tool-step.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { takeNews } from "./agent-news.ts";

/** They mean the page that the agent saw last. */
const toolsOnThePage = new Set(["click", "type", "select", "press_key", "scroll", "go_back", "login"]);

/**
 * Runs a browser tool and tells what befell the tabs meanwhile, such as a download. When another page has come to the
 * front since the agent's last look, a step on "the page" is held back: it would land in the wrong one. So is any step
 * when the studio has turned to another company: it would use that company's accounts.
 */
export async function runInOwnTab(step: ToolStep, run: ToolHandler): Promise<StepResult> {
  const { agent, action } = step;
  // A step that was stopped may end in the middle of the next task.
  const { taskTabs } = agent;
  const isElsewhere = taskTabs.news.some(({ isPageChanged }) => isPageChanged) && toolsOnThePage.has(action.tool);
  const earlier = takeNews(agent);
  const reason = noteCompany(agent)
    || (isElsewhere ? "because this is not the page that you saw last. Switch to the right tab, or go on here." : "");
  const result = resultOf(reason ? await withPage(step, `⚠️ ${action.tool} was not run, ${reason}`) : await run(step));
  const news = [...earlier, ...takeNews(agent)];
  return { ...result, text: [...news, result.text].join("\n"), news };
}

/** What speaks against a step that was planned for another company. */
function noteCompany({ getWorkspacePartitionForActiveCompany, taskTabs }: DockedBrowserAgent): string {
  if (chatStore.getState().busySessionId === null) return "";
  const { companyEntityId, companyName } = getWorkspacePartitionForActiveCompany();
  const isOther = taskTabs.companyId !== "" && taskTabs.companyId !== companyEntityId;
  taskTabs.companyId = companyEntityId;
  if (!isOther) return "";
  const name = escapeOutsideText(companyName);
  return `because the studio works for "${name}" now, and pages open with its accounts. Go on if that is what the task wants; else ask the owner.`;
}
