import { drawnTick } from "../drawn-ticks.ts";
import { numbered } from "../found.ts";
import { describe } from "../names.ts";
import { step } from "../step.ts";

/** Why the step has come to nothing: the browser holds back the form whose button it has pressed, or it has hit a mere caption. "" where it hasn't. */
export function readHindrance(): string {
  const { heldBack, captioned } = step;
  // Later steps in other frames have nothing to do with it.
  step.heldBack = undefined;
  step.captioned = undefined;
  if (captioned?.box.isConnected && drawnTick(captioned.box) === captioned.wasTicked) {
    const number = [...numbered()].find(([, element]) => element === captioned.box)?.[0];
    return `that is only a caption: the box beside it${number ? `, #${number},` : ""} is as it was.`;
  }
  // Then the page has done something of its own with the click.
  if (!heldBack || heldBack.event.defaultPrevented) return "";
  const { field } = heldBack;
  return field.isConnected && !field.validity.valid ? `the browser did not send the form. "${describe(field).label}": ${field.validationMessage}` : "";
}
