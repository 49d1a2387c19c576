import { readDataUrl, type RequestImage, type RequestMessage } from "./request-messages.ts";

/** What every provider takes: a photo straight from a phone is too large for some. */
const usualTypes = new Set(["image/png", "image/jpeg", "image/webp", "image/gif"]);
const mostCharacters = 3_500_000;
const longestSide = 2000;

export function fitPictures(messages: readonly RequestMessage[]): Promise<RequestMessage[]> {
  return Promise.all(messages.map(async (message) => ({ ...message, images: await Promise.all(message.images.map(fit)) })));
}

async function fit(image: RequestImage): Promise<RequestImage> {
  if (usualTypes.has(image.mediaType) && image.data.length <= mostCharacters) return image;
  // One that can't be drawn goes as it is: the provider says what is wrong with it.
  return redraw(image).catch(() => image);
}

async function redraw(image: RequestImage): Promise<RequestImage> {
  const picture = new Image();
  picture.src = `data:${image.mediaType};base64,${image.data}`;
  await picture.decode();
  const { naturalWidth, naturalHeight } = picture;
  const scale = Math.min(1, longestSide / Math.max(naturalWidth, naturalHeight));
  const canvas = document.createElement("canvas");
  canvas.width = Math.round(naturalWidth * scale);
  canvas.height = Math.round(naturalHeight * scale);
  const pen = canvas.getContext("2d");
  if (!pen) return image;
  // What is transparent would turn black.
  pen.fillStyle = "white";
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return readDataUrl(canvas.toDataURL("image/jpeg", 0.85)) ?? image;
}
