/**
 * Shrinks a picture by drawing it on a canvas and reading it back as WebP. Any failure on the way
 * leads to the fallback, which returns the given data with `compressed` false and a width and
 * height of 0.
 */
export interface CompressedImage {
  base64: string;
  dataUrl: string;
  mimeType: string;
  width: number;
  height: number;
  byteLength: number;
  compressed: boolean;
}

const usualEdge = 1024;
const quality = 0.8;

/** A picture small enough for a phone's connection. It comes back as it is where the browser can't redraw it. */
export async function compressImageToWebp(dataUrl: string, { maxEdge = usualEdge }: { maxEdge?: number } = {}): Promise<CompressedImage> {
  const [, mimeType = "", base64 = ""] = /^data:([^;,]*)[^,]*,(.*)$/s.exec(dataUrl) ?? [];
  try {
    const image = new Image();
    image.src = dataUrl;
    await image.decode();
    // A picture without a size of its own, as some SVGs, reports 0 and would make the scale below
    // useless.
    const [naturalWidth, naturalHeight] = [image.naturalWidth || 1280, image.naturalHeight || 720];
    // Never above 1, so small pictures aren't enlarged. 4000 × 3000 gives 0.256 and thus 1024 ×
    // 768.
    const scale = Math.min(1, maxEdge / Math.max(naturalWidth, naturalHeight));
    const canvas = document.createElement("canvas");
    canvas.width = Math.max(1, Math.round(naturalWidth * scale));
    canvas.height = Math.max(1, Math.round(naturalHeight * scale));
    const context = canvas.getContext("2d");
    if (!context) throw new Error("nothing to draw on");
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    const drawn = canvas.toDataURL("image/webp", quality);
    // The type is read from the result because a browser that can't write WebP returns PNG.
    const [, drawnType = "", drawnText = ""] = /^data:([^;,]*)[^,]*,(.+)$/s.exec(drawn) ?? [];
    if (!drawnText) throw new Error("nothing was drawn");
    return { base64: drawnText, dataUrl: drawn, mimeType: drawnType, width: canvas.width, height: canvas.height, byteLength: bytesOf(drawnText), compressed: true };
  } catch {
    return { base64, dataUrl: `data:${mimeType};base64,${base64}`, mimeType, width: 0, height: 0, byteLength: bytesOf(base64), compressed: false };
  }
}

function bytesOf(base64: string): number {
  // Four characters hold three bytes, padding none: "QUI=" has three characters left, 2.25 is
  // rounded down to 2.
  return Math.floor((base64.replace(/=+$/, "").length * 3) / 4);
}
