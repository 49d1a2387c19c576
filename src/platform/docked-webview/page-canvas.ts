import type { PagePicture } from "./hosted-view.ts";

/** Shows the pictures of a page. They are decoded beside the main thread; a newer one overtakes. */
export class PageCanvas {
  readonly element = document.createElement("canvas");
  readonly #context = this.element.getContext("bitmaprenderer");
  #shown = 0;

  /** Settles when the picture is on the canvas or another one has overtaken it. */
  async draw({ number, width, height, jpeg }: PagePicture): Promise<void> {
    const bitmap = await createImageBitmap(new Blob([jpeg], { type: "image/jpeg" }));
    if (number < this.#shown) return bitmap.close();
    this.#shown = number;
    const { element } = this;
    if (element.width !== bitmap.width) element.width = bitmap.width;
    if (element.height !== bitmap.height) element.height = bitmap.height;
    element.style.width = `${width}px`;
    element.style.height = `${height}px`;
    this.#context?.transferFromImageBitmap(bitmap);
  }

  /** The pictures are counted from the beginning again. */
  restart(): void {
    this.#shown = 0;
  }
}
