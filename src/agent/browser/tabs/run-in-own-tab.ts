import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { withPage, type ToolHandler, type ToolStep } from "../actions/tool-step.ts";

/** They mean the page that the agent saw last. */
const toolsOnThePage = new Set(["click", "type", "select", "press_key", "scroll", "go_back", "login"]);

/**
 * Runs a browser tool and tells what befell the tabs meanwhile, such as a download. When another page has come to the
 * front since the agent's last look, a step on "the page" is held back: it would land in the wrong one.
 */
export async function runInOwnTab(step: ToolStep, run: ToolHandler): Promise<string> {
  const { agent, action } = step;
  const earlier = agent.tabNews;
  agent.tabNews = [];
  const isElsewhere = earlier.some(({ isPageChanged }) => isPageChanged);
  const answer = isElsewhere && toolsOnThePage.has(action.tool)
    ? await withPage(step, `⚠️ ${action.tool} was not run, because this is not the page that you saw last. Switch to the right tab, or go on here.`)
    : await run(step);
  const news = [...earlier, ...agent.tabNews].map(({ text }) => escapeOutsideText(text));
  agent.tabNews = [];
  return [...news, answer].join("\n");
}
