/*
 * Chooses an option in a list, whether it is the browser's own select element or one built by the
 * page. The target is found by the shared routine, which calls back with the list; a native list
 * is set by script, and any other is opened and clicked like a person would do it. The result is
 * true for success, false for a step that was broken off, or an object that tells the problem.
 */
import { actionText } from "#conversation/protocol/agent-action.ts";
import { locateTarget, type HitTarget } from "../../page/locate-target.ts";
import { callInPage } from "../../page/script-methods.ts";
import { actOnTarget } from "../act-on-target.ts";
import type { ToolHandler, ToolStep } from "../tool-step.ts";

export const select: ToolHandler = async (step) => {
  const { action } = step;
  const option = actionText(action, "text", "option", "value");
  if (!option) return '⚠️ select needs "text": the option to choose.';
  return actOnTarget(
    step,
    actionText(action, "target"),
    async (list) => {
      // Runs before anything is chosen, since a choice can set something off in the page.
      await step.beforePress?.(list);
      return chooseInList(step, list, option);
    },
    (name) => `Chose "${option}" in ${name}`,
  );
};

export async function chooseInList(step: Pick<ToolStep, "agent" | "signal">, list: HitTarget, option: string): Promise<boolean | { problem: string }> {
  const { agent, signal } = step;
  // Asked again here because time has passed since the step began: the owner may have taken over
  // meanwhile.
  if (signal.aborted || agent.controlMode === "user") return false;
  if (list.tagName !== "select") return chooseInWidget(step, list, option);
  const answer = await callInPage(agent, "chooseOption", [option], { frame: list.frame });
  // A failed call isn't yet a failed choice. If the page confirms that the list has been left, it
  // counts as done; otherwise the first error is reported.
  if (!answer.ok) {
    // Many lists lead to another page as soon as something is chosen.
    const left = await callInPage(agent, "hasLeftList", [], { frame: list.frame });
    return (left.ok && left.value === true) || { problem: answer.error };
  }
  // Here the value is a complaint of the page, and an empty one means that the option was chosen.
  return answer.value ? { problem: answer.value } : true;
}

/** A list that the page has built itself: it opens with a click, and its options are clicked. */
async function chooseInWidget({ agent, signal }: Pick<ToolStep, "agent" | "signal">, list: HitTarget, option: string): Promise<boolean | { problem: string }> {
  // The click that opens the list must come first, since its options may not exist in the page
  // before.
  if (!(await agent.sendNativeTrustedClick(list.x, list.y, signal))) return false;
  await agent.waitForNetworkAndDomIdle();
  // "2" is an option here, and no element's number.
  const found = await locateTarget(agent, /^\d+$/.test(option) ? `"${option}"` : option);
  // The list has been opened by now, and the message says so, because the page no longer looks as
  // it did before the step.
  if ("problem" in found) return { problem: `It was opened, but no option could be chosen: ${found.problem}` };
  return agent.sendNativeTrustedClick(found.x, found.y, signal);
}
