import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import type { DockedBrowserAgent } from "../core/contract.ts";
import { locateTarget } from "../page/locate-target.ts";
import { callInPage } from "../page/script-methods.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { pressOf } from "./element-guards.ts";
import { readPressed, type Press, type PressedElement } from "./read-pressed.ts";
import { noElement } from "./step-facts.ts";
import { withPage, type ToolStep } from "./tool-step.ts";

/** A step with the element that it acts on; or, where there is none to act on, what the model reads. */
type AimedStep = { action: AgentAction; element: PressedElement } | { problem: string };

/**
 * Looks up in the page what a step is going to press or fill in. From then on the step names it by its number, which
 * holds only while the element stays what it was.
 */
export async function aimStep(step: ToolStep): Promise<AimedStep> {
  const { agent, action } = step;
  const press = pressOf(action);
  if (!press) return { action, element: noElement };
  if (press === "enter" || press === "space") return { action, element: await readFocused(agent, press) };

  const target = actionText(action, "target", ...(press === "click" ? ["text"] : []));
  // The tool says what it needs.
  if (!target) return { action, element: noElement };
  const number = /^\[?#?(\d+)\]?$/.exec(target.trim())?.[1] ?? "";
  const found = number ? { frame: agent.lastElementFrames.get(number) ?? [] } : await locateTarget(agent, target);
  if ("problem" in found) return { problem: await withPage(step, `⚠️ ${escapeOutsideText(found.problem)}`) };
  const element = await readElement(agent, press, found.frame, number);
  const chosen = press === "choose" ? { button: actionText(action, "text", "option", "value") } : {};
  return { action: element.id ? { ...action, target: `#${element.id}` } : action, element: { ...element, ...chosen } };
}

async function readFocused(agent: DockedBrowserAgent, press: Press): Promise<PressedElement> {
  const dialog = await agent.findOpenDialog();
  if (dialog) return press === "enter" ? { ...noElement, label: dialog.message, button: dialog.message } : noElement;
  await agent.refreshPageFacts();
  return readElement(agent, press, []);
}

async function readElement(agent: DockedBrowserAgent, press: Press, frame: FrameWay, number = ""): Promise<PressedElement> {
  const read = await callInPage(agent, readPressed, [press, number], { frame });
  const element = read.ok ? read.value : null;
  if (!element) return noElement;
  return "frame" in element ? readElement(agent, press, [...frame, element.frame]) : element;
}
