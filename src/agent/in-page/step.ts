interface Step {
  /** The element that it has found. */
  target?: Element | undefined;
  /** Its click on a button that sends a form, and the field of it that wasn't filled in as it has to be. */
  heldBack?: { event: Event; field: HTMLInputElement } | undefined;
  /** The form whose button it has pressed, or the field in which it has pressed Enter. */
  sent?: Element | undefined;
  /** The box to tick whose caption is the target, and whether it was ticked. */
  captioned?: { box: Element; wasTicked: boolean | undefined } | undefined;
}

/** The step at work. */
export const step: Step = {};
