import type { StepFacts } from "../actions/guards/step-guards.ts";
import type { ToolAnswer } from "../actions/step-result.ts";
import { navigate, openTab } from "../actions/tools/navigate.ts";
import type { ToolStep } from "../actions/tool-step.ts";
import { callInPage } from "../page/script-methods.ts";

/**
 * Whether a click is to open its link by the address. Nothing that a page of the owner's own Chrome sends can be held, and a script of the page
 * could do anything with the click.
 */
export function opensByAddress({ action }: Pick<ToolStep, "action">, { isInChrome = false, element }: Pick<StepFacts, "isInChrome" | "element">): boolean {
  return isInChrome && action.tool === "click" && element.use === "link" && /^https?:/i.test(element.address);
}

export async function openLinkInChrome(step: ToolStep, { element: { id, address } }: Pick<StepFacts, "element">): Promise<ToolAnswer> {
  const { target: _target, text: _text, ...action } = step.action;
  const target = await callInPage(step.agent, targetOfLink, [id], { frame: step.agent.lastElementFrames.get(id) ?? [] });
  step.signal.throwIfAborted();
  // What was entered in the page in front stays there.
  const isElsewhere = target.ok && target.value === "_blank";
  const opening = { ...step, action: { ...action, tool: isElsewhere ? "open_tab" : "navigate", url: address } };
  return isElsewhere ? openTab(opening) : navigate(opening);
}

/** Runs in the page. */
function targetOfLink(id: string): string {
  const { __vyraElementMap: elements } = globalThis as { __vyraElementMap?: ReadonlyMap<string, Element> };
  return (elements?.get(id)?.closest<HTMLAnchorElement>("a[href]")?.target || document.querySelector("base")?.target) ?? "";
}
