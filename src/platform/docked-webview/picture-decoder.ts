/** A stream seldom has more of them under way. */
const mostSpare = 2;

/** Decodes pictures beside the main thread, into memory that earlier ones have left: to get as much anew can take longer than decoding. */
export class PictureDecoder {
  readonly #spare: ImageData[] = [];

  decode(jpeg: Uint8Array<ArrayBuffer>): Promise<ImageData> {
    // Not every browser can, and none does for an address without encryption on another computer.
    return this.#decodeInPlace(jpeg).catch(() => decodeAnywhere(jpeg));
  }

  /** Nobody looks at these pixels any more. */
  takeBack(pixels: ImageData): void {
    if (this.#spare.push(pixels) > mostSpare) this.#spare.shift();
  }

  async #decodeInPlace(jpeg: Uint8Array<ArrayBuffer>): Promise<ImageData> {
    const decoder = new ImageDecoder({ data: jpeg, type: "image/jpeg" });
    try {
      const { image } = await decoder.decode();
      const pixels = this.#findMemory(image.displayWidth, image.displayHeight);
      await image.copyTo(pixels.data, { format: "RGBA" }).finally(() => image.close());
      return pixels;
    } finally {
      decoder.close();
    }
  }

  #findMemory(width: number, height: number): ImageData {
    const place = this.#spare.findIndex((pixels) => pixels.width === width && pixels.height === height);
    return this.#spare.splice(place, place < 0 ? 0 : 1)[0] ?? new ImageData(width, height);
  }
}

async function decodeAnywhere(jpeg: Uint8Array<ArrayBuffer>): Promise<ImageData> {
  const bitmap = await createImageBitmap(new Blob([jpeg], { type: "image/jpeg" }));
  const { width, height } = bitmap;
  const pen = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true });
  pen?.drawImage(bitmap, 0, 0);
  bitmap.close();
  return pen?.getImageData(0, 0, width, height) ?? new ImageData(width, height);
}
