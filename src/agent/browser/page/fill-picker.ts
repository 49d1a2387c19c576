import type { PageWorld } from "../snapshot/page-scripts/page-world.ts";

/** Runs in the page: gives the picker that `findTarget` found a value, and the focus. "" or why it didn't take it. */
export function fillPicker(value: string): string {
  const { daravorTarget: element, daravorKit: kit } = globalThis as PageWorld;
  const field = ((element as HTMLLabelElement | undefined)?.control ?? element) as HTMLInputElement | undefined;
  if (!field || !kit) return "It is gone.";
  if (field.readOnly || field.disabled) return "It can't be changed.";
  const toPlainColour = (colour: string) => {
    const brush = document.createElement("canvas").getContext("2d");
    if (!brush || !CSS.supports("color", colour)) return "";
    brush.fillStyle = colour;
    return brush.fillStyle;
  };
  const wanted = field.type === "color" ? toPlainColour(value) : value;
  const before = field.value;
  field.focus();
  field.value = wanted;
  const isSame = field.type === "range" ? wanted !== "" && Number(field.value) === Number(wanted) : field.value === wanted;
  const { rangeUnderflow, rangeOverflow, stepMismatch } = field.validity;
  const isTaken = isSame && !rangeUnderflow && !rangeOverflow && !stepMismatch;
  if (isTaken) {
    kit.reportFilledIn(field);
    return "";
  }
  const complaint = isSame ? field.validationMessage : "";
  field.value = before;
  const limits = ["min", "max", "step"].filter((name) => field.getAttribute(name)).map((name) => `${name} ${field.getAttribute(name)}`);
  return complaint || `It doesn't take that${limits.length > 0 ? ` (${limits.join(", ")})` : ""}.`;
}
