import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { DrawnPart } from "../../in-page/pressed/drawn-parts.ts";

interface Area {
  left: number;
  top: number;
  width: number;
  height: number;
}

interface Cell {
  picture: HTMLImageElement;
  width: number;
  height: number;
}

const [mostShown, columns, gap] = [6, 2, 8];
const tallest = 240;
const title = { text: "Pictures elsewhere on this page:", height: 24 };

/** What of a page is only drawn, and stands beyond its pictured part: ready to be drawn under that. */
export async function findDrawnElsewhere(parts: readonly DrawnPart[], shown: Area, webContentsId: number | null): Promise<HTMLImageElement[]> {
  const isShown = ({ left, top, width, height }: DrawnPart) => left >= shown.left && top >= shown.top && left + width <= shown.left + shown.width && top + height <= shown.top + shown.height;
  const pictures = await Promise.all(parts.filter((part) => !isShown(part)).slice(0, mostShown).map(({ picture }) => load(picture, webContentsId).catch(() => null)));
  return pictures.filter((picture) => picture !== null);
}

async function load(picture: string, webContentsId: number | null): Promise<HTMLImageElement | null> {
  const isData = picture.startsWith("data:");
  const src = isData ? picture : webContentsId === null ? "" : ((await getShellBridge()?.pageLoadedPicture?.({ webContentsId, url: picture }))?.dataUrl ?? "");
  if (!src) return null;
  const image = new Image();
  image.src = src;
  await image.decode();
  return image;
}

/** The height that they take under a picture of this width. */
export function heightOfDrawn(pictures: readonly HTMLImageElement[], width: number): number {
  return pictures.length === 0 ? 0 : title.height + rowsOf(pictures, width).reduce((sum, row) => sum + heightOfRow(row), 0);
}

export function drawUnder(pen: CanvasRenderingContext2D, pictures: readonly HTMLImageElement[], { top, width }: Pick<Area, "top" | "width">): void {
  pen.fillStyle = "white";
  pen.fillRect(0, top, width, heightOfDrawn(pictures, width));
  pen.fillStyle = "black";
  pen.font = "16px sans-serif";
  pen.fillText(title.text, gap, top + title.height - gap);
  let y = top + title.height;
  for (const row of rowsOf(pictures, width)) {
    for (const [column, cell] of row.entries()) pen.drawImage(cell.picture, gap + (column * width) / columns, y, cell.width, cell.height);
    y += heightOfRow(row);
  }
}

function rowsOf(pictures: readonly HTMLImageElement[], width: number): Cell[][] {
  const widest = width / columns - 2 * gap;
  const cells = pictures.map((picture) => {
    const scale = Math.min(1, widest / picture.naturalWidth, tallest / picture.naturalHeight);
    return { picture, width: picture.naturalWidth * scale, height: picture.naturalHeight * scale };
  });
  return Array.from({ length: Math.ceil(cells.length / columns) }, (_, row) => cells.slice(row * columns, (row + 1) * columns));
}

function heightOfRow(row: readonly Cell[]): number {
  return Math.max(...row.map(({ height }) => height)) + gap;
}
