/*
 * Sets the value of the step's field, reads it back to see whether the browser has kept it, and
 * puts the old value back if it hasn't or if the value breaks the field's limits.
 */
import { reportFilledIn } from "../hands.ts";
import { step } from "../step.ts";
import { fieldOf } from "../text-fields.ts";

/** Gives the picker that `findTarget` found a value, and the focus. "" or why it didn't take it. */
export function fillPicker(value: string): string {
  const field = targetField();
  if (!field) return "It is gone.";
  if (field.readOnly || field.disabled) return "It can't be changed.";
  const wanted = field.type === "color" ? toPlainColour(value) : value;
  const before = field.value;
  field.focus();
  field.value = wanted;
  // As numbers, "5.0" and "5" are the same. "" is ruled out first, since Number("") is 0 and would
  // match a slider that rests at 0.
  const isSame = field.type === "range" ? wanted !== "" && Number(field.value) === Number(wanted) : field.value === wanted;
  const { rangeUnderflow, rangeOverflow, stepMismatch } = field.validity;
  if (isSame && !rangeUnderflow && !rangeOverflow && !stepMismatch) {
    reportFilledIn(field);
    return "";
  }
  // Has to be read before the old value returns, as the message is about what the field holds now.
  const complaint = isSame ? field.validationMessage : "";
  field.value = before;
  const limits = ["min", "max", "step"].filter((name) => field.getAttribute(name)).map((name) => `${name} ${field.getAttribute(name)}`);
  return complaint || `It doesn't take that${limits.length > 0 ? ` (${limits.join(", ")})` : ""}.`;
}

export function isTargetReadOnly(): boolean {
  return targetField()?.readOnly === true;
}

function targetField(): HTMLInputElement | undefined {
  return step.target && (fieldOf(step.target) as HTMLInputElement);
}

/**
 * A canvas gives an opaque colour back as the field writes it: "red" becomes "#ff0000". For an
 * unknown one, "" fails the comparison in `fillPicker`, because a colour field never holds "".
 */
function toPlainColour(colour: string): string {
  const brush = document.createElement("canvas").getContext("2d");
  if (!brush || !CSS.supports("color", colour)) return "";
  brush.fillStyle = colour;
  return brush.fillStyle;
}
