import { kindOf } from "./kinds.ts";

/** Those that were empty once. Whatever is drawn there now is their tick. */
const boxes = new WeakSet<Element>();
const shapes = "path, rect, circle, ellipse, polygon";
const straight = [[1, 0], [0, 1], [-1, 0], [0, -1]] as const;
const slanting = [[1, 1], [-1, 1], [-1, -1], [1, -1]] as const;

/** Whether a box to tick is ticked that the page only draws, and of which it says nothing; undefined for anything else. */
export function drawnTick(element: Element): boolean | undefined {
  const [sign, ...others] = kindOf(element) === "element" && !/\S/.test(element.textContent ?? "") ? element.querySelectorAll("svg") : [];
  if (!sign || others.length > 0 || element.querySelector("input")) return undefined;
  if (isEmptyBox(sign)) {
    boxes.add(element);
    return false;
  }
  return boxes.has(element) || sign.matches("[class*=checkbox i]") || element.matches("[class*=checkbox i]") ? true : undefined;
}

/** Nothing but an even frame, such as a square or a ring. */
function isEmptyBox(sign: SVGSVGElement): boolean {
  const { left, top, width, height } = sign.getBoundingClientRect();
  if (width < 8 || width > 48 || Math.abs(width - height) > 2) return false;
  const parts = [...sign.querySelectorAll<SVGGeometryElement>(shapes)];
  const isDrawn = (x: number, y: number) => parts.some((part) => hasInk(part, left + x * width, top + y * height));
  const reach = ([x, y]: readonly [number, number]) => {
    for (let way = 0; way <= 0.5; way += 0.03) if (isDrawn(0.5 + x * way, 0.5 + y * way)) return way;
    return 0;
  };
  return [straight, slanting].every((directions) => {
    const ways = directions.map(reach);
    return Math.min(...ways) > 0.15 && Math.max(...ways) - Math.min(...ways) < 0.07;
  });
}

function hasInk(part: SVGGeometryElement, x: number, y: number): boolean {
  const { fill, stroke } = getComputedStyle(part);
  const place = part.getScreenCTM()?.inverse();
  if (!place) return false;
  const point = new DOMPoint(x, y).matrixTransform(place);
  return (fill !== "none" && part.isPointInFill(point)) || (stroke !== "none" && part.isPointInStroke(point));
}
