import { boxOf } from "./boxes.ts";

const landmarks = "header, nav, [role=banner], [role=navigation], [role=menubar], [role=tablist]";
/** Where people's texts stand. */
const content = "main, [role=main], article, [role=article], dialog, [role=dialog], table, li, [role=listitem], [role=row], blockquote, pre";

/** So far its padding may move what comes first. */
const margin = 16;

/**
 * Whether an element belongs to what the site itself has built around its pages, such as its menu: to one of `places`. Letters and notes
 * may hold a menu of their own, but not at the edge of the window.
 */
export function isInSitesFrame(element: Element, places = landmarks): boolean {
  if (window !== top || element.getRootNode() !== document || document.designMode === "on") return false;
  let isAtEdge = false;
  for (let landmark = element.closest(places); landmark; landmark = landmark.parentElement?.closest(places) ?? null) {
    if (landmark.closest(content) || (landmark as HTMLElement).isContentEditable) return false;
    isAtEdge ||= isEdge(landmark);
  }
  return isAtEdge;
}

/** Over the whole width at the top, or over most of the height at one side. Some pages stand in the middle of the window. */
function isEdge(landmark: Element): boolean {
  const { left, right, top: above, width, height } = boxOf(landmark);
  const body = boxOf(document.body);
  const isFirst = Math.abs(above + scrollY) <= margin || Math.abs(above - body.top) <= margin;
  const isAtTop = isFirst || (Math.abs(above) <= margin && isStuck(landmark));
  return (isAtTop && width > Math.min(innerWidth, body.width) * 0.9) || ((left <= 2 || right >= innerWidth - 2) && height > innerHeight / 2);
}

/** A letter's own menu may have been scrolled to the top as well. */
function isStuck(landmark: Element): boolean {
  for (let part: Element | null = landmark; part; part = part.parentElement) if (/^(?:fixed|sticky)$/.test(getComputedStyle(part).position)) return true;
  return false;
}
