import type { StepResult } from "#agent/browser/actions/step-result.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";

/** One browser step that can be played again. */
export interface RecordedWorkflowStep {
  url: string;
  tool: string;
  exactText?: string;
  ariaName?: string;
  cssSelector?: string;
  valuePlaceholder?: string;
  description: string;
  /** The step changed the page. */
  domProgressed: boolean;
}

export interface DoneStep {
  action: AgentAction;
  urlBefore: string;
  urlAfter: string;
  result: StepResult;
}

const navigationTools = new Set(["navigate", "open_tab"]);
const recordedTools = new Set(["click", "type", "select", "press_key", "harvest_table", ...navigationTools]);

/** A number in the page's newest snapshot, which says nothing the next time. */
const elementNumber = /^#?V?\d+$/i;

export function isPageProgress({ urlBefore, urlAfter, result }: DoneStep): boolean {
  return urlBefore !== urlAfter || result.outcome === "done";
}

/** The step as it can be played again; null for one that can't or need not be. What was typed stays out of it. */
export function recordStep(step: DoneStep): RecordedWorkflowStep | null {
  const { action, urlBefore, urlAfter, result } = step;
  if (!recordedTools.has(action.tool) || result.outcome !== "done") return null;
  const isNavigation = navigationTools.has(action.tool);
  const url = (isNavigation ? [urlAfter, urlBefore] : [urlBefore, urlAfter]).find((address) => /^https?:/i.test(address));
  if (!url) return null;
  if (isNavigation) {
    const description = `navigate ${url}`.slice(0, 120);
    return { url, tool: "navigate", description, domProgressed: urlBefore !== urlAfter };
  }
  const target = typeof action.target === "string" ? action.target : "";
  return {
    url,
    tool: action.tool,
    ...(action.tool === "click" && actionText(action, "text") && { exactText: actionText(action, "text") }),
    ...(target && { ariaName: target }),
    ...(target && !elementNumber.test(target) && { cssSelector: target }),
    ...(action.tool === "type" && { valuePlaceholder: "{{USER_INPUT:secret}}" }),
    description: `${action.tool} ${target || url}`.slice(0, 120),
    domProgressed: isPageProgress(step),
  };
}
