import { boxOf } from "./boxes.ts";

const landmarks = "header, nav, [role=banner], [role=navigation], [role=menubar], [role=tablist]";
/** Where people's texts stand. */
const content = "main, [role=main], article, [role=article], dialog, [role=dialog], table, li, [role=listitem], [role=row], blockquote, pre";

/**
 * Whether an element belongs to what the site itself has built around its pages, such as its menu: to one of `places`. Letters and notes
 * may hold a menu of their own, but not at the edge of the window.
 */
export function isInSitesFrame(element: Element, places = landmarks): boolean {
  if (window !== top || element.getRootNode() !== document || document.designMode === "on") return false;
  let isAtEdge = false;
  for (let landmark = element.closest(places); landmark; landmark = landmark.parentElement?.closest(places) ?? null) {
    if (landmark.closest(content) || (landmark as HTMLElement).isContentEditable) return false;
    isAtEdge ||= isEdge(boxOf(landmark));
  }
  return isAtEdge;
}

/** Over the whole width at the top, or over most of the height at one side. */
function isEdge({ left, right, top: above, width, height }: DOMRect): boolean {
  const isBar = Math.min(above, above + scrollY) <= 2 && width > innerWidth * 0.9;
  return isBar || ((left <= 2 || right >= innerWidth - 2) && height > innerHeight / 2);
}
