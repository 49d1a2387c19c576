import { boxOf } from "./boxes.ts";
import { isCutOff, picturesApart } from "./pictures-apart.ts";
import { findAll, isShown } from "./tree.ts";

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
  /** The page as it is drawn doesn't show it so that it can be read. */
  isApart: boolean;
}

const smallest = { width: 40, height: 12 };
const mostCanvases = 12;
const widest = 800;

export function readUndrawnParts(): UndrawnPart[] {
  const missing = (findAll("img") as HTMLImageElement[]).filter((picture) => picture.loading === "lazy" && !picture.complete && isShown(picture));
  const canvases = (findAll("canvas") as HTMLCanvasElement[]).filter((canvas) => isAtLeast(smallest, canvas) && isShown(canvas));
  const apart = picturesApart();
  const pictured = [...canvases.slice(0, mostCanvases), ...apart].map((part) => ({ part, picture: pictureOf(part) }));
  return [...missing.map((part) => ({ part, picture: "" })), ...pictured].map(({ part, picture }) => {
    const { left, top, width, height } = boxOf(part);
    return { left, top, width, height, picture, isApart: (apart as Element[]).includes(part) || isCutOff(part) };
  });
}

function isAtLeast(least: Pick<Area, "width" | "height">, part: Element): boolean {
  const { width, height } = boxOf(part);
  return width >= least.width && height >= least.height;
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
