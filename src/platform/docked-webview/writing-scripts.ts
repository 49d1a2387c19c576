/** Runs in the page: whether a tap has just put the cursor into something that takes text. */
export async function takesText(): Promise<boolean> {
  const isTextField = (element: Element): boolean => {
    const noText = ["button", "submit", "reset", "checkbox", "radio", "range", "file", "image", "color", "date", "time", "datetime-local", "month", "week"];
    if (element instanceof HTMLInputElement) return !element.readOnly && !noText.includes(element.type);
    if (element instanceof HTMLTextAreaElement) return !element.readOnly;
    // What is in a frame of another site can't be known.
    return element instanceof HTMLIFrameElement || (element as HTMLElement).isContentEditable;
  };
  // The tap may arrive later than this question.
  await new Promise((resolve) => setTimeout(resolve, 80));
  let focused = document.activeElement;
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused !== null && isTextField(focused);
}

/** Runs in the page, which is about to become lower: the owner goes on seeing what he writes. */
export async function keepFocusInView(): Promise<void> {
  await new Promise((resolve) => {
    addEventListener("resize", resolve, { once: true });
    setTimeout(resolve, 500);
  });
  const { activeElement, body } = document;
  if (activeElement !== body) activeElement?.scrollIntoView({ block: "nearest" });
}
