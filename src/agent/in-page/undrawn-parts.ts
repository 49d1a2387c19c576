import { boxOf } from "./boxes.ts";
import { findAll } from "./tree.ts";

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
}

const smallest = { width: 40, height: 12 };
const mostCanvases = 12;
const widest = 800;

export function readUndrawnParts(): UndrawnPart[] {
  const shown = (selector: string) => findAll(selector).filter((part) => part.checkVisibility({ visibilityProperty: true, opacityProperty: true }));
  const missing = shown("img[loading=lazy]").filter((picture) => !(picture as HTMLImageElement).complete);
  const canvases = shown("canvas").filter((canvas) => boxOf(canvas).width >= smallest.width && boxOf(canvas).height >= smallest.height).slice(0, mostCanvases);
  return [...missing.map((part) => ({ part, picture: "" })), ...canvases.map((part) => ({ part, picture: pictureOf(part as HTMLCanvasElement) }))].map(({ part, picture }) => {
    const { left, top, width, height } = boxOf(part);
    return { left, top, width, height, picture };
  });
}

function pictureOf(canvas: HTMLCanvasElement): string {
  const copy = document.createElement("canvas");
  const scale = Math.min(1, widest / canvas.width);
  [copy.width, copy.height] = [Math.ceil(canvas.width * scale), Math.ceil(canvas.height * scale)];
  try {
    copy.getContext("2d")?.drawImage(canvas, 0, 0, copy.width, copy.height);
    return copy.toDataURL();
  } catch {
    // It shows something from another site.
    return "";
  }
}
