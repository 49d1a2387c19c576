import { fieldValue, strictFields } from "../page/field-value.ts";
import { fillPicker } from "../page/fill-picker.ts";
import type { HitTarget } from "../page/locate-target.ts";
import { callInPage } from "../page/script-methods.ts";
import type { ToolStep } from "./tool-step.ts";
import { sendKey } from "./tools/press-key.ts";

/** Types as a person would. Of dates, colours and the like, keys reach only a part: such a field gets its value as a whole. */
export async function writeIntoField(step: ToolStep, field: HitTarget, text: string): Promise<boolean | { problem: string }> {
  const { agent, action, signal } = step;
  const { x, y, inputType, frame } = field;
  if (inputType === "file") return { problem: `"${field.label}" takes a file, and no tool can put one there. The user has to choose it in the page.` };
  const submit = String(action.submit) === "true";
  const example = strictFields.get(inputType);
  const value = example ? fieldValue(inputType, text) : text;
  // Never the text: it may have been copied, and the model doesn't get to see that.
  const advice = `The field stays as it was. Write it like this: ${example}.`;
  if (text.trim() && !value) return { problem: `"${field.label}" is a ${inputType} field, and this text isn't clear there. ${advice}` };
  if (!example || inputType === "number") {
    return agent.sendNativeTrustedText({ x, y, text: value, submit, clearFirst: action.clearFirst !== false }, signal);
  }
  if (signal.aborted || agent.controlMode === "user") return false;
  const answer = await callInPage(agent, fillPicker, [value], { frame });
  if (!answer.ok) return { problem: answer.error };
  if (answer.value) return { problem: `"${field.label}" didn't take it: ${answer.value} ${advice}` };
  if (!submit) return true;
  // The page is told a moment after the field was filled in.
  await agent.waitForDomSettle();
  return !signal.aborted && sendKey(agent, "Enter");
}
