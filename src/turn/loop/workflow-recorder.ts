import type { StepResult } from "#agent/browser/actions/step-result.ts";
import { elementNumberIn } from "#agent/browser/page/element-number.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { isPageSelector } from "#knowledge/sites/page-selector.ts";

/** One browser step that can be played again. */
export interface RecordedWorkflowStep {
  url: string;
  /** Where it led, if to another page. */
  urlAfter?: string;
  tool: string;
  exactText?: string;
  ariaName?: string;
  cssSelector?: string;
  /** What was pressed, also after typing. */
  key?: string;
  description: string;
  /** The step changed the page. */
  domProgressed: boolean;
  /** Whether something of this name could be used on the page before. */
  wasShown?: (name: string) => boolean;
}

export interface DoneStep {
  action: AgentAction;
  urlBefore: string;
  urlAfter: string;
  result: StepResult;
  wasShown?: (name: string) => boolean;
}

/** The tools whose steps are recorded, and as what. */
const recordedAs = new Map(Object.entries({
  navigate: "navigate", open_tab: "navigate", click: "click", type: "type", select: "select", press_key: "press_key",
  harvest_table: "harvest_table", harvest_structured_web_data: "harvest_table",
}));

export function isPageProgress({ urlBefore, urlAfter, result }: DoneStep): boolean {
  return urlBefore !== urlAfter || result.outcome === "done";
}

/** The step as it can be played again; null for one that can't or need not be. What was typed stays out of it. */
export function recordStep(step: DoneStep): RecordedWorkflowStep | null {
  const { action, urlBefore, urlAfter, result, wasShown } = step;
  const tool = recordedAs.get(action.tool);
  if (!tool || result.outcome !== "done") return null;
  const isNavigation = tool === "navigate";
  const url = (isNavigation ? [urlAfter, urlBefore] : [urlBefore, urlAfter]).find((address) => /^https?:/i.test(address));
  if (!url) return null;
  if (isNavigation) {
    const description = `navigate ${url}`.slice(0, 120);
    return { url, tool, description, domProgressed: urlBefore !== urlAfter };
  }
  const aim = tool === "press_key" ? { key: actionText(action, "key", "text", "target") } : aimOf(step);
  return {
    url,
    ...(urlAfter !== url && { urlAfter }),
    tool,
    ...aim,
    description: `${tool} ${Object.values(aim)[0] ?? url}`.slice(0, 120),
    domProgressed: isPageProgress(step),
    ...(wasShown && { wasShown }),
  };
}

/** What the page calls the element: its number in a reading says nothing the next time. */
function aimOf({ action, result }: DoneStep): Partial<RecordedWorkflowStep> {
  const target = actionText(action, "target", ...(action.tool === "click" ? ["text"] : []));
  const isSelector = isPageSelector(target);
  const name = result.label || (isSelector || elementNumberIn(target) ? "" : target);
  return {
    ...(name && { ariaName: name }),
    ...(name && action.tool === "click" && { exactText: name }),
    ...(isSelector && { cssSelector: target }),
    ...(actionFlag(action, "submit") && { key: "Enter" }),
  };
}
