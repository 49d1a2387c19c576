/*
 * Clicks an element once or twice and tells whether the click met what was aimed at. The shared
 * targeting code finds the element and hands its place to the function that clicks. Around the
 * click, scripts in the page's frame remember the row beforehand and are asked afterwards whether
 * something else had come under the mouse.
 */
import { actionFlag, actionText } from "#conversation/protocol/agent-action.ts";
import type { HitTarget } from "../../page/locate-target.ts";
import { callInPage } from "../../page/script-methods.ts";
import { moveMouseTo } from "../../vision/place-picture.ts";
import { actOnTarget } from "../act-on-target.ts";
import type { ToolHandler, ToolStep } from "../tool-step.ts";

export const click: ToolHandler = (step) => {
  const isDouble = actionFlag(step.action, "double") ?? false;
  return actOnTarget(
    step,
    actionText(step.action, "target", "text"),
    (found) => clickInRow(step, found, isDouble),
    (name) => `${isDouble ? "Double-clicked" : "Clicked"} ${name}`,
  );
};

/** By then, the click may have opened another page. */
const answerMs = 500;

/** In a list that has moved on meanwhile, it would meet what nobody has looked at. */
async function clickInRow({ agent, signal, beforePress }: ToolStep, place: HitTarget, isDouble: boolean): Promise<boolean | { problem: string }> {
  const { x, y, frame } = place;
  // The row is remembered before the mouse moves and before the wait below, because the list may
  // shift during either.
  const kept = await callInPage(agent, "keepToRow", [], { frame });
  signal.throwIfAborted();
  if (beforePress) {
    moveMouseTo(agent, place);
    // This may take a while, so the signal is tested again before anything is pressed.
    await beforePress(place);
    signal.throwIfAborted();
  }
  // Has to be in place before the click, since the second press follows within the same call.
  if (isDouble) await callInPage(agent, "keepToFirst", [], { frame });
  const isClicked = await agent.sendNativeTrustedClick(x, y, signal, { isDouble });
  // If the page is gone or gives no answer in time, nothing is reported as met, and the click's
  // own result counts.
  const met = isDouble ? await callInPage(agent, "readMetInstead", [], { frame, timeoutMs: answerMs }) : null;
  if (met?.ok && met.value) return { problem: `Clicked only once: then "${met.value}" stood under the mouse, and it got no click. See below what the first click has opened.` };
  if (!kept.ok || kept.value !== true) return isClicked;
  const left = await callInPage(agent, "hasLeftRow", [], { frame, timeoutMs: answerMs });
  // A failed or empty reading falls back to "not moved" and no new name.
  const { hasMoved = false, newName = "" } = (left.ok && left.value) || {};
  if (hasMoved) return { problem: "Nothing was clicked: the list has moved on just then, and another entry stands there now. Take the number that yours has now." };
  return newName ? { problem: `Nothing was clicked: as the mouse came, it turned into "${newName}". Click it again if you mean that.` } : isClicked;
}
