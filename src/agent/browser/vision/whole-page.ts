import { decodeBase64 } from "#common/decode-base64.ts";
import type { DrawnLayer } from "#common/operations/page-driver-operations.ts";
import type { RequestImage } from "#models/clients/request-messages.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { Area, UndrawnPart } from "../../in-page/undrawn-parts.ts";

interface KeptPage {
  webContentsId: number;
  /** The window's size in the page's own pixels, and how many points of the screen one has. */
  width: number;
  height: number;
  density: number;
  /** In the page's own pixels, like all places here. */
  framed: Area | null;
  undrawn: readonly UndrawnPart[];
  /** What the window shows. */
  shown: ImageBitmap;
}

interface Strip {
  top: number;
  height: number;
}

/** Small enough for models to take it as it is, and large enough to be read. */
const [widest, tallest, mostStrips] = [900, 1500, 3];
/** From the window, the browser prepares nothing to be drawn beyond. */
const farthest = 4000;
const leastBeyond = 40;
const quality = 0.55;
const frame = { colour: "#ff00c8", width: 3, gap: 4 };
const notShown = { text: "(not shown here)", width: 150, height: 24 };

/** The page from top to bottom, as it was when it was kept. None where its window shows all of it. */
export async function drawWholePage(page: KeptPage): Promise<RequestImage[]> {
  const { webContentsId, width, height, density, framed } = page;
  const scale = Math.min(1, widest / width);
  const layers = (await getShellBridge()?.pageReadDrawn?.({ webContentsId, scale: scale / density })) ?? [];
  const reach = layers.filter(({ clip }) => clip === null).map(({ matrix: [, , , d, , top], height: own }) => ({ top: top / density, bottom: (top + own * d) / density }));
  const top = Math.max(-farthest / density, Math.min(0, ...reach.map((each) => each.top)));
  const bottom = Math.min(height + farthest / density, Math.max(height, ...reach.map((each) => each.bottom)));
  if (bottom - top < height + leastBeyond) return [];
  const [pictures, others] = await Promise.all([layers, page.undrawn].map((parts) => Promise.all(parts.map(({ picture }) => (picture ? readPicture(picture) : null)))));
  const strips = stripsOf({ top, height: bottom - top }, tallest / scale, framed?.top ?? height / 2);
  return strips.map((strip) => {
    const canvas = document.createElement("canvas");
    [canvas.width, canvas.height] = [Math.round(width * scale), Math.round(strip.height * scale)];
    const pen = canvas.getContext("2d");
    if (!pen) throw new Error("The page can't be drawn here.");
    pen.fillStyle = "white";
    pen.fillRect(0, 0, canvas.width, canvas.height);
    pen.scale(scale, scale);
    pen.translate(0, -strip.top);
    pen.save();
    pen.scale(1 / density, 1 / density);
    for (const [index, layer] of layers.entries()) if (layer.picture || !isPictured(layer, page)) drawLayer(pen, layer, pictures?.[index] ?? null);
    pen.restore();
    for (const [index, part] of page.undrawn.entries()) drawPart(pen, part, others?.[index] ?? null);
    pen.drawImage(page.shown, 0, 0, width, height);
    if (framed) drawFrame(pen, framed);
    return { mediaType: "image/jpeg", data: canvas.toDataURL("image/jpeg", quality).split(",")[1] ?? "" };
  });
}

/** A canvas gives its own picture. */
function isPictured({ matrix: [, , , , left, top] }: DrawnLayer, { undrawn, density }: KeptPage): boolean {
  return undrawn.some((part) => part.picture && Math.hypot(part.left - left / density, part.top - top / density) < 2);
}

export function readPicture(dataUrl: string): Promise<ImageBitmap> {
  return createImageBitmap(new Blob([decodeBase64(dataUrl.slice(dataUrl.indexOf(",") + 1))]));
}

/** Of a page that is longer than all strips together: its beginning, and what lies around the place. */
function stripsOf({ top, height }: Strip, longest: number, place: number): Strip[] {
  const count = Math.ceil(height / longest);
  if (count <= mostStrips) return Array.from({ length: count }, (_, index) => ({ top: top + (index * height) / count, height: height / count }));
  const around = Math.min(Math.max(place - longest, top + longest), top + height - 2 * longest);
  return [top, around, around + longest].map((start) => ({ top: start, height: longest }));
}

function drawLayer(pen: CanvasRenderingContext2D, { matrix, clip, width, height }: DrawnLayer, picture: ImageBitmap | null): void {
  pen.save();
  if (clip) {
    pen.beginPath();
    pen.rect(clip.left, clip.top, clip.width, clip.height);
    pen.clip();
  }
  pen.transform(...matrix);
  drawPart(pen, { left: 0, top: 0, width, height }, picture);
  pen.restore();
}

function drawPart(pen: CanvasRenderingContext2D, { left, top, width, height }: Area, picture: ImageBitmap | null): void {
  if (picture) return pen.drawImage(picture, left, top, width, height);
  pen.fillStyle = "#ddd";
  pen.fillRect(left, top, Math.max(width, notShown.width), Math.max(height, notShown.height));
  pen.fillStyle = "black";
  pen.font = "16px sans-serif";
  pen.fillText(notShown.text, left + frame.gap, top + notShown.height - 2 * frame.gap);
}

export function drawFrame(pen: CanvasRenderingContext2D, { left, top, width, height }: Area): void {
  const { colour, gap } = frame;
  pen.strokeStyle = colour;
  pen.lineWidth = frame.width;
  pen.strokeRect(left - gap, top - gap, width + 2 * gap, height + 2 * gap);
}
