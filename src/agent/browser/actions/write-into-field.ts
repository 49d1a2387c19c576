import { saysNothing } from "#common/text/says-nothing.ts";
import { actionFlag, actionText } from "#conversation/protocol/agent-action.ts";
import type { TrustedText } from "../core/contract.ts";
import { fieldValue, strictFields } from "../page/field-value.ts";
import { toFormattedText } from "../page/formatted-text.ts";
import type { HitTarget } from "../page/locate-target.ts";
import { callInPage } from "../page/script-methods.ts";
import { typeCode } from "../page/type-code.ts";
import type { ToolStep } from "./tool-step.ts";
import { sendKey } from "./tools/press-key.ts";
import { chooseInList } from "./tools/select.ts";

/** Types as a person would. Of dates, colours and the like, keys reach only a part: such a field gets its value as a whole. */
export async function writeIntoField(step: ToolStep, field: HitTarget, text: string): Promise<boolean | { problem: string }> {
  const { agent, action, signal } = step;
  const { x, y, inputType, frame } = field;
  if (inputType === "file") return { problem: `"${field.label}" takes a file, and no tool can put one there. The user has to choose it in the page.` };
  if (field.tagName === "select") return chooseInList(step, field, text);
  const submit = actionFlag(action, "submit") ?? false;
  const example = strictFields.get(inputType);
  const value = example ? fieldValue(inputType, text) : text;
  // Never the text: it may have been copied, and the model doesn't get to see that.
  const advice = `The field stays as it was. Write it like this: ${example}.`;
  if (text.trim() && !value) return { problem: `"${field.label}" is a ${inputType} field, and this text isn't clear there. ${advice}` };
  if (field.isReadOnly) {
    // Some take text once they have the cursor, and others open a calendar.
    if (!(await agent.sendNativeTrustedClick(x, y, signal))) return false;
    const stays = await callInPage(agent, "isTargetReadOnly", [], { frame });
    if (!stays.ok || stays.value) return { problem: `"${field.label}" is read only, so nothing was typed. It was clicked: see whether that has opened anything.` };
  }
  if (!example || inputType === "number") {
    const asked = actionFlag(action, "clearFirst");
    const [isAll, isAdded] = [asked === true, asked === false];
    const isRich = actionFlag(action, "formatted") && !/^(?:input|textarea)$/.test(field.tagName);
    const typing = { text: value, submit, frame, html: isRich ? await toFormattedText(value) : undefined };
    const replaced = actionText(action, "replaces");
    if (replaced) {
      if (!(await agent.sendNativeTrustedClick(x, y, signal))) return false;
      // Some models fill in "none". In code, that is a word.
      const found = field.tagName === "input" && saysNothing(replaced) ? await callInPage(agent, "selectWords", [replaced], { frame }) : null;
      if (!found?.ok || found.value !== 0) return replaceWords(step, field, replaced, typing);
    }
    const code = field.tagName === "input" ? await typeCode(agent, { text: value, submit, x, y, frame }, signal) : null;
    if (code !== null) return code;
    // In a longer text, a person goes on where the cursor is.
    if (action.isAtCursor) {
      const clearFirst = isAll || (!isAdded && field.tagName === "input");
      return agent.sendNativeTrustedText({ ...typing, clearFirst, hasSoftBreaks: !/^(?:input|textarea)$/.test(field.tagName) }, signal);
    }
    // Only a text of several lines may have to leave some of them.
    if (isAll || (!isAdded && field.tagName === "input")) return agent.sendNativeTrustedText({ ...typing, x, y }, signal);
    if (!(await agent.sendNativeTrustedClick(x, y, signal))) return false;
    const room = await callInPage(agent, "makeRoom", [isAdded], { frame });
    if (room.ok && room.value) await agent.waitForDomSettle(200, 50);
    return agent.sendNativeTrustedText({ ...typing, clearFirst: !(room.ok && room.value) }, signal);
  }
  if (signal.aborted || agent.controlMode === "user") return false;
  const answer = await callInPage(agent, "fillPicker", [value], { frame });
  if (!answer.ok) return { problem: answer.error };
  if (answer.value) return { problem: `"${field.label}" didn't take it: ${answer.value} ${advice}` };
  if (!submit) return true;
  // The page is told a moment after the field was filled in.
  await agent.waitForDomSettle();
  return !signal.aborted && sendKey(agent, "Enter");
}

export async function replaceWords({ agent, signal }: Pick<ToolStep, "agent" | "signal">, { label, frame }: Pick<HitTarget, "label" | "frame">, words: string, typing: TrustedText): Promise<boolean | { problem: string }> {
  const found = await callInPage(agent, "selectWords", [words], { frame });
  if (!found.ok) return { problem: found.error };
  if (found.value !== 1) {
    return { problem: `"${label}" stays as it was: the words of "replaces" stand there ${found.value === 0 ? "nowhere in one piece. Take them as the field shows them, or write all of it anew" : `${found.value} times. Take more of the words around them`}.` };
  }
  if (typing.text === "") return !signal.aborted && sendKey(agent, "Backspace");
  return agent.sendNativeTrustedText({ ...typing, clearFirst: false }, signal);
}
