interface Step {
  /** The element that it has found. */
  target?: Element | undefined;
  /** Its click on a button that sends a form, and the field of it that wasn't filled in as it has to be. */
  heldBack?: { event: Event; field: HTMLInputElement } | undefined;
}

/** The step at work. */
export const step: Step = {};
