import { boxOf } from "./boxes.ts";
import { tidy } from "./texts.ts";
import { contains } from "./tree.ts";

/** Smaller ones are ornaments, small charts, or take a signature. */
const smallest = { width: 300, height: 240 };

/** Whether a canvas is a table, a map or an editor to a person, and nothing to anybody else. `others` are those before it. */
export function isDrawing(canvas: HTMLCanvasElement, others: readonly Element[]): boolean {
  const { width, height } = boxOf(canvas);
  // What stands in it is there for those who can't see it.
  if (width < smallest.width || height < smallest.height || canvas.childElementCount > 0 || tidy(canvas.textContent)) return false;
  if (!canvas.checkVisibility({ visibilityProperty: true, opacityProperty: true })) return false;
  // Many a map is drawn in several layers.
  return getComputedStyle(canvas).pointerEvents !== "none" && !others.some((other) => isOver(canvas, other)) && !isBackground(canvas);
}

function isOver(canvas: Element, other: Element): boolean {
  const [{ left, top, width, height }, below] = [boxOf(canvas), boxOf(other)];
  const [x, y] = [left + width / 2, top + height / 2];
  return x > below.left && x < below.right && y > below.top && y < below.bottom;
}

/** Words lie over most of it. */
function isBackground(canvas: Element): boolean {
  const { left, top, width, height } = boxOf(canvas);
  const places = [0.2, 0.5, 0.8].flatMap((right) => [0.2, 0.5, 0.8].map((down) => [left + width * right, top + height * down] as const));
  const over = places.map(([x, y]) => document.elementFromPoint(x, y)).filter((hit) => hit !== null && !contains(hit, canvas));
  return over.filter((hit) => hit !== canvas && tidy(hit?.textContent)).length > places.length / 2;
}

export function nameDrawing(canvas: Element): string {
  const { width, height } = boxOf(canvas);
  const name = tidy(canvas.getAttribute("aria-label") ?? canvas.getAttribute("title"));
  return name ? `"${name}"` : `the part of ${Math.round(width)} × ${Math.round(height)} pixels`;
}
