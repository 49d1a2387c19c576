import { boxOf } from "./boxes.ts";
import { findAll, parentOf } from "./tree.ts";
import { unreadablePhotos } from "./unreadable-photos.ts";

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
  /** The page as it is drawn doesn't show it in full: a pane cuts it off, as a contract's third page, or it is too small to be read there. */
  isApart: boolean;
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
  const photos = unreadablePhotos(images.filter((picture) => !sheets.includes(picture)));
  return [...missing.map((part) => ({ part, picture: "" })), ...[...photos, ...canvases, ...sheets].slice(0, mostCanvases).map((part) => ({ part, picture: pictureOf(part) }))].map(({ part, picture }) => {
    const { left, top, width, height } = boxOf(part);
    return { left, top, width, height, picture, isApart: photos.includes(part as HTMLImageElement) || isCutOff(part) };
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
  const isImage = part instanceof HTMLImageElement;
  const [width, height] = isImage ? [part.naturalWidth, part.naturalHeight] : [part.width, part.height];
  if (width * height === 0) return "";
  const scale = Math.min(1, widest / width);
  [copy.width, copy.height] = [Math.ceil(width * scale), Math.ceil(height * scale)];
  const pen = copy.getContext("2d", { alpha: !isImage });
  if (!pen) return "";
  if (isImage) {
    pen.fillStyle = "white";
    pen.fillRect(0, 0, copy.width, copy.height);
  }
  try {
    pen.drawImage(part, 0, 0, copy.width, copy.height);
    return isImage ? copy.toDataURL("image/jpeg", 0.8) : copy.toDataURL();
  } catch {
    // It shows something from another site.
    return "";
  }
}
