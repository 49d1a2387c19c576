/** What takes the keys, also in a closed part of the page. */
export function findFocus(): Element | null {
  // A picture named "activeElement" hides the document's own.
  let focus = Reflect.get(Document.prototype, "activeElement", document) as Element | null;
  while (focus?.shadowRoot?.activeElement) focus = focus.shadowRoot.activeElement;
  return focus;
}

export function isTextField(element: Element | null): element is HTMLInputElement | HTMLTextAreaElement {
  return element !== null && /^(?:input|textarea)$/.test(element.localName);
}

/** Makes it the only one that is selected. */
export function selectRange(range: Range, field: Element): void {
  const selection = (field.getRootNode() as Document & { getSelection?: () => Selection | null }).getSelection?.() ?? getSelection();
  selection?.removeAllRanges();
  selection?.addRange(range);
}

/** What a label is there for, else the element itself. */
export function fieldOf(element: Element): Element {
  return (element as HTMLLabelElement).control ?? element;
}
