import { boxOf } from "./boxes.ts";
import { findAll, parentOf } from "./tree.ts";

/** In pixels of the window. */
export interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** What the browser's notes for drawing a page don't hold. */
export interface UndrawnPart extends Area {
  /** A data address. "" for a picture that the page loads only once somebody gets there. */
  picture: string;
  /** It shows only once somebody scrolls in a pane of the page, as a contract's third page does. */
  isCutOff: boolean;
}

const smallest = { width: 40, height: 12 };
const mostCanvases = 12;
const widest = 800;
/** Smaller pictures in a pane are its icons, and hardly hold sentences. */
const smallestSheet = { width: 300, height: 200 };

export function readUndrawnParts(): UndrawnPart[] {
  const shown = (selector: string) => findAll(selector).filter((part) => part.checkVisibility({ visibilityProperty: true, opacityProperty: true }));
  const images = shown("img") as HTMLImageElement[];
  const missing = images.filter((picture) => picture.loading === "lazy" && !picture.complete);
  const canvases = shown("canvas").filter((canvas) => isAtLeast(smallest, canvas)) as HTMLCanvasElement[];
  const sheets = images.filter((picture) => picture.complete && isAtLeast(smallestSheet, picture) && isCutOff(picture));
  return [...missing.map((part) => ({ part, picture: "" })), ...[...canvases, ...sheets].slice(0, mostCanvases).map((part) => ({ part, picture: pictureOf(part) }))].map(({ part, picture }) => {
    const { left, top, width, height } = boxOf(part);
    return { left, top, width, height, picture, isCutOff: isCutOff(part) };
  });
}

function isAtLeast(least: Pick<Area, "width" | "height">, part: Element): boolean {
  const { width, height } = boxOf(part);
  return width >= least.width && height >= least.height;
}

/** A pane that fills most of the window is the page itself, which is drawn as a whole. */
function isCutOff(part: Element): boolean {
  const { top, bottom } = boxOf(part);
  for (let pane = parentOf(part); pane; pane = parentOf(pane)) {
    if (!(pane instanceof Element) || pane.scrollHeight <= pane.clientHeight || !/^(?:auto|scroll)$/.test(getComputedStyle(pane).overflowY)) continue;
    const box = boxOf(pane);
    const isSmall = box.width * box.height < (innerWidth * innerHeight) / 2;
    if (isSmall && (bottom > box.bottom + smallest.height || top < box.top - smallest.height)) return true;
  }
  return false;
}

function pictureOf(part: HTMLCanvasElement | HTMLImageElement): string {
  const copy = document.createElement("canvas");
  const [width, height] = part instanceof HTMLImageElement ? [part.naturalWidth, part.naturalHeight] : [part.width, part.height];
  if (width * height === 0) return "";
  const scale = Math.min(1, widest / width);
  [copy.width, copy.height] = [Math.ceil(width * scale), Math.ceil(height * scale)];
  try {
    copy.getContext("2d")?.drawImage(part, 0, 0, copy.width, copy.height);
    return copy.toDataURL();
  } catch {
    // It shows something from another site.
    return "";
  }
}
