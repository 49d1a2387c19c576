/*
 * Draws the pictures among the parts of files as JPEG images for a model's request. At most 24
 * pictures are opened, moving ones give up to four frames each, and at most 24 frames are drawn.
 * What fails or finds no room is named in `undrawn`, so that the caller can say that nobody saw
 * it. The names in `drawn` keep the order in which the frames stand on the images.
 */
import { readDataUrl, type RequestImage } from "#models/clients/request-messages.ts";
import { toDataUrl } from "#platform/data-url.ts";
import type { FilePart } from "#platform/documents/file-parts.ts";

interface Frame {
  name: string;
  picture: ImageBitmap;
}

interface Drawn {
  images: RequestImage[];
  /** The names of what can be seen on them. */
  drawn: string[];
  undrawn: string[];
}

/** Few are drawn each for itself, more of them on sheets. */
const mostImages = 6;
export const onSheet = 4;
const [longestSide, longestOnSheet] = [1000, 700];
const mostFrames = 4;

export async function drawPictures(parts: readonly FilePart[]): Promise<Drawn> {
  const pictures = parts.filter(({ picture }) => picture);
  const wanted = pictures.slice(0, mostImages * onSheet);
  // A picture that can't be decoded ends up among those left, and the others are still drawn.
  const found = await Promise.all(wanted.map((part) => framesIn(part).catch(() => ({ frames: [], left: [part.name] }))));
  const frames = found.flatMap((one) => one.frames);
  const shown = frames.slice(0, mostImages * onSheet);
  // Six frames make six images of their own, while seven make two sheets, with four and three on
  // them.
  const perImage = shown.length > mostImages ? onSheet : 1;
  const sheets = Array.from({ length: Math.ceil(shown.length / perImage) }, (_, place) => shown.slice(place * perImage, (place + 1) * perImage));
  const images = await Promise.all(sheets.map((some) => draw(some, perImage === 1 ? longestSide : longestOnSheet)));
  return {
    images: images.flatMap((image) => image ?? []), drawn: shown.map(({ name }) => name),
    undrawn: [...found.flatMap(({ left }) => left), ...frames.slice(shown.length).map(({ name }) => name), ...pictures.slice(wanted.length).map(({ name }) => name)],
  };
}

/** A picture that moves may show something else later. */
async function framesIn({ name, picture = new Blob() }: FilePart): Promise<{ frames: Frame[]; left: string[] }> {
  const first = await createImageBitmap(picture);
  // Where the platform has no ImageDecoder, a moving picture counts as one frame, its first.
  const decoder = typeof ImageDecoder === "undefined" ? null : new ImageDecoder({ data: await picture.arrayBuffer(), type: picture.type });
  await decoder?.tracks.ready;
  // The number of frames is certain only once all the data has been taken in.
  await decoder?.completed;
  const count = decoder?.tracks.selectedTrack?.frameCount ?? 1;
  if (!decoder || count === 1) return { frames: [{ name, picture: first }], left: [] };
  // Spreads the places evenly from the first frame to the last: of 10 frames, 0, 3, 6 and 9. A
  // single frame has returned above, as it would divide by zero here.
  const places = Array.from({ length: Math.min(count, mostFrames) }, (_, place, most = Math.min(count, mostFrames) - 1) => Math.round((place * (count - 1)) / most));
  const frames: Frame[] = [];
  for (const frameIndex of places) {
    const { image } = await decoder.decode({ frameIndex });
    frames.push({ name: `${name}, picture ${frameIndex + 1} of ${count}`, picture: await createImageBitmap(image) });
    // A decoded frame holds on to memory until it is closed, and may be closed only after the
    // bitmap has been made from it.
    image.close();
  }
  return { frames, left: count > places.length ? [`${name}, all but ${places.length} of its ${count} pictures`] : [] };
}

async function draw(frames: readonly Frame[], side: number): Promise<RequestImage | null> {
  // The scale never goes above 1, so small pictures keep their size. With a side of 1000, one of
  // 2000 by 1500 gets 0.5 and is drawn as 1000 by 750.
  const sizes = frames.map(({ picture: { width, height } }) => ({ scale: Math.min(1, side / Math.max(width, height)), width, height }));
  const isSheet = frames.length > 1;
  const { scale, width, height } = sizes[0] ?? { scale: 1, width: 1, height: 1 };
  const canvas = isSheet ? new OffscreenCanvas(2 * side, Math.ceil(frames.length / 2) * side) : new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
  const pen = canvas.getContext("2d");
  if (!pen) return null;
  // What is transparent would turn black.
  pen.fillStyle = "white";
  pen.fillRect(0, 0, canvas.width, canvas.height);
  frames.forEach(({ picture }, place) => {
    const { scale: own = 1 } = sizes[place] ?? {};
    // Two stand in a row: on a sheet with a side of 700, the third goes to 0, 700. Each bitmap is
    // closed once drawn, so a frame can't be drawn twice.
    pen.drawImage(picture, (place % 2) * side, Math.floor(place / 2) * side, picture.width * own, picture.height * own);
    picture.close();
  });
  return readDataUrl(await toDataUrl(await canvas.convertToBlob({ type: "image/jpeg", quality: 0.85 })));
}
