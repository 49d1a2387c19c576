import { describe } from "../names.ts";
import { step } from "../step.ts";

/** Why the browser holds the form back whose button the step has pressed; "" where it doesn't. */
export function readHindrance(): string {
  const { heldBack } = step;
  // Later steps in other frames have nothing to do with it.
  step.heldBack = undefined;
  // Then the page has done something of its own with the click.
  if (!heldBack || heldBack.event.defaultPrevented) return "";
  const { field } = heldBack;
  return field.isConnected && !field.validity.valid ? `"${describe(field).label}": ${field.validationMessage}` : "";
}
