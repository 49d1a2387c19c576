import { boxOf } from "../boxes.ts";
import { contains, parentOf } from "../tree.ts";

interface Point {
  x: number;
  y: number;
}

/**
 * Brings an element into view and waits until it stands still: what slides in has to arrive before it can be hit. Without a
 * point, something lies over all of it; null where it can't be seen.
 */
export async function reachFreePoint(element: Element): Promise<{ box: DOMRect; point: Point | undefined } | null> {
  const bringIntoView = () => scrollTo(element);
  const first = lineOf(element);
  if (!first) return null;
  if (!isInView(first)) bringIntoView();
  await waitUntilStill(element);
  const box = lineOf(element);
  const point = box && findFreePoint(element, box);
  if (!box || point) return box ? { box, point } : null;
  // Often it is only a bar at the edge of the page that lies over it.
  bringIntoView();
  await waitUntilStill(element);
  const later = lineOf(element);
  return later ? { box: later, point: findFreePoint(element, later) } : null;
}

/** Not sideways where some of it can be reached as it is, such as a wide row: the page's menu would be gone, and many a page offers no way back. */
function scrollTo(element: Element): void {
  const around: Element[] = [];
  for (let node = parentOf(element); node; node = parentOf(node)) if (node instanceof Element) around.push(node);
  const before = around.map((part) => part.scrollLeft);
  element.scrollIntoView({ block: "center", inline: "center", behavior: "instant" });
  const moved = around.flatMap((part, index) => (part.scrollLeft === before[index] ? [] : [{ part, from: before[index] ?? 0, to: part.scrollLeft }]));
  if (moved.length === 0) return;
  for (const { part, from } of moved) part.scrollTo({ left: from, behavior: "instant" });
  const box = lineOf(element);
  if (!box || !findFreePoint(element, box)) for (const { part, to } of moved) part.scrollTo({ left: to, behavior: "instant" });
}

/** The nearest place in view beside something that waits to the left of the page, such as a row's buttons. */
export function placeBeside(element: Element): Point | null {
  for (let around = parentOf(element); around instanceof Element; around = parentOf(around)) {
    const { left, right, top, height } = boxOf(around);
    if (right > 0 && height >= 2) return { x: (Math.max(left, 0) + Math.min(right, innerWidth)) / 2, y: top + height / 2 };
  }
  return null;
}

function lineOf(element: Element): DOMRect | undefined {
  return [...element.getClientRects()].find(({ width, height }) => width > 0 && height > 0);
}

function isInView({ top, bottom, left, right }: DOMRect): boolean {
  return top >= 0 && left >= 0 && bottom <= innerHeight && right <= innerWidth;
}

async function waitUntilStill(element: Element): Promise<void> {
  let last = lineOf(element);
  for (let look = 0; look < 15; look += 1) {
    await new Promise((resolve) => setTimeout(resolve, 30));
    const now = lineOf(element);
    if (now?.x === last?.x && now?.y === last?.y && now?.width === last?.width) break;
    last = now;
  }
}

function findFreePoint(element: Element, box: DOMRect): Point | undefined {
  const root = element.getRootNode() as Document | ShadowRoot;
  const places = [[0.5, 0.5], [0.2, 0.5], [0.8, 0.5], [0.5, 0.2], [0.5, 0.8]] as const;
  const labels = [...((element as HTMLInputElement).labels ?? [])];
  // In drawings, clicks on words often go through to the shape beneath.
  let shape: Element | null = element instanceof SVGElement ? element : null;
  while (shape instanceof SVGElement && getComputedStyle(shape).pointerEvents === "none") shape = shape.parentElement;
  const isHitThrough = (hit: Element) => shape instanceof SVGElement && contains(shape, hit);
  // Many a list has a field that only shows what is chosen, and leaves the click to the part around it.
  const isLeftAround = (element as HTMLInputElement).readOnly === true && getComputedStyle(element).pointerEvents === "none";
  return places.map(([right, down]) => ({ x: box.x + box.width * right, y: box.y + box.height * down })).find(({ x, y }) => {
    const hit = root.elementFromPoint(x, y);
    // A click on the label reaches its field.
    return hit !== null && (contains(element, hit) || isHitThrough(hit) || (isLeftAround && contains(hit, element)) || labels.some((label) => contains(label, hit)));
  });
}
