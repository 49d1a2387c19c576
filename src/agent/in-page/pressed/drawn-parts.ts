import { boxOf } from "../boxes.ts";
import { findAll } from "../tree.ts";

/** Something that is only drawn, out of the window. */
export interface DrawnPart {
  /** In pixels of the window. */
  left: number;
  top: number;
  width: number;
  height: number;
  /** As a data address; or the address of a picture from another site, which only the browser may read. */
  picture: string;
}

/** Smaller ones are signs. */
const smallest = { width: 120, height: 24 };
const mostParts = 8;
const widest = 500;

/** Pictures out of the window that no text describes, the nearest first: a price may stand in one of them. */
export function readDrawnParts(): DrawnPart[] {
  const distance = ({ top, bottom }: DOMRect) => Math.max(top - innerHeight, -bottom);
  const parts = findAll("img, canvas, svg:not(svg svg)").map((part) => ({ part, box: boxOf(part) }));
  const unseen = parts.filter(({ part, box }) => isLarge(box) && !isWholeInWindow(box) && !isDescribed(part) && part.checkVisibility({ visibilityProperty: true, opacityProperty: true }));
  return unseen.toSorted((one, other) => distance(one.box) - distance(other.box)).slice(0, mostParts).flatMap(({ part, box: { left, top, width, height } }) => {
    const picture = pictureOf(part, width, height);
    return picture ? [{ left, top, width, height, picture }] : [];
  });
}

function isLarge({ width, height }: DOMRect): boolean {
  return width >= smallest.width && height >= smallest.height;
}

function isWholeInWindow({ left, top, right, bottom }: DOMRect): boolean {
  return left >= 0 && top >= 0 && right <= innerWidth && bottom <= innerHeight;
}

function isDescribed(part: Element): boolean {
  return /\p{L}{2}/u.test([part.getAttribute("alt"), part.getAttribute("aria-label"), part.textContent].join(" "));
}

function pictureOf(part: Element, width: number, height: number): string {
  if (part instanceof SVGElement) {
    const copy = part.cloneNode(true) as SVGElement;
    for (const [name, value] of Object.entries({ width, height, xmlns: "http://www.w3.org/2000/svg" })) copy.setAttribute(name, String(value));
    return `data:image/svg+xml,${encodeURIComponent(copy.outerHTML)}`;
  }
  const source = part as HTMLImageElement | HTMLCanvasElement;
  if (source instanceof HTMLImageElement && source.naturalWidth === 0) return "";
  const scale = Math.min(1, widest / width);
  const canvas = document.createElement("canvas");
  [canvas.width, canvas.height] = [Math.ceil(width * scale), Math.ceil(height * scale)];
  try {
    const pen = canvas.getContext("2d");
    if (pen) pen.fillStyle = "white";
    pen?.fillRect(0, 0, canvas.width, canvas.height);
    pen?.drawImage(source, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/jpeg", 0.8);
  } catch {
    return source instanceof HTMLImageElement ? source.currentSrc : "";
  }
}
