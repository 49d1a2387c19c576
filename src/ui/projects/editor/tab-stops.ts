const stops = "input, textarea, [tabindex], [role=button], [role=checkbox]";
const remembered = "data-daravor-tab-index";

/** Takes the editor's inner controls out of the order of the tab key, or gives them back their places. */
export function toggleEditorTabStops(editor: { getDomNode(): HTMLElement | null }, restore: boolean): void {
  for (const element of editor.getDomNode()?.querySelectorAll(stops) ?? []) {
    const before = element.getAttribute(remembered);
    if (!restore) {
      if (before === null) element.setAttribute(remembered, element.getAttribute("tabindex") ?? "");
      element.setAttribute("tabindex", "-1");
    } else if (before !== null) {
      if (before) element.setAttribute("tabindex", before);
      else element.removeAttribute("tabindex");
      element.removeAttribute(remembered);
    }
  }
}
