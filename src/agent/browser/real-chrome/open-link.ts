import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import type { StepFacts } from "../actions/guards/step-guards.ts";
import { resultOf, type StepResult } from "../actions/step-result.ts";
import { openAddress } from "../actions/tools/navigate.ts";
import type { ToolStep } from "../actions/tool-step.ts";
import { callInPage } from "../page/script-methods.ts";
import { rememberPage } from "../session-memory/learning/learned-way.ts";

/**
 * Whether a click is to open its link by the address. Nothing that a page of the owner's own Chrome sends can be held, and a script of the page
 * could do anything with the click.
 */
export function opensByAddress({ action }: Pick<ToolStep, "action">, { isInChrome = false, element }: Pick<StepFacts, "isInChrome" | "element">): boolean {
  return isInChrome && action.tool === "click" && element.use === "link" && /^https?:/i.test(element.address);
}

export async function openLinkInChrome(step: ToolStep, { element: { id, address, label } }: Pick<StepFacts, "element">): Promise<StepResult> {
  const { agent, action, signal } = step;
  const target = await callInPage(agent, targetOfLink, [id], { frame: agent.lastElementFrames.get(id) ?? [] });
  signal.throwIfAborted();
  const urlBefore = agent.currentUrl;
  const wasShown = rememberPage(agent);
  // It stands in the page, though a long one may not have been read as far as that.
  agent.registerDiscoveredUrl(address);
  // What was entered in the page in front stays there.
  const openInNewTab = target.ok && target.value === "_blank";
  const result = resultOf(await openAddress(step, address, { openInNewTab, done: `Clicked "${escapeOutsideText(label)}"` }));
  return result.outcome === "done" ? { ...result, lesson: { tool: action.tool, label, urlBefore, urlAfter: agent.currentUrl, wasShown } } : result;
}

/** Runs in the page. */
function targetOfLink(id: string): string {
  const { __vyraElementMap: elements } = globalThis as { __vyraElementMap?: ReadonlyMap<string, Element> };
  return (elements?.get(id)?.closest<HTMLAnchorElement>("a[href]")?.target || document.querySelector("base")?.target) ?? "";
}
