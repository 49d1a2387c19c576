import { shownImageUrl } from "#common/net/bot-files.ts";

/** By address. A picture is decoded once in a window, however many faces show it. */
export const faceFrameImageCache = new Map<string, HTMLImageElement>();
const onTheWay = new Map<string, Promise<HTMLImageElement | null>>();

/** Null where the picture can't be had; the next face that wants it tries again. */
export function loadFaceImage(src: string): Promise<HTMLImageElement | null> {
  const loading = onTheWay.get(src) ?? load(src).finally(() => onTheWay.delete(src));
  onTheWay.set(src, loading);
  return loading;
}

async function load(src: string): Promise<HTMLImageElement | null> {
  const image = new Image();
  image.src = shownImageUrl(src);
  // Decoding doesn't hold up the page.
  const isThere = await image.decode().then(() => image.naturalWidth > 0, () => false);
  if (!isThere) return null;
  faceFrameImageCache.set(src, image);
  return image;
}
