import type { PagePicture } from "./hosted-view.ts";
import { MovingParts } from "./moving-parts.ts";

/**
 * Shows the pictures of a page. They are decoded beside the main thread; a newer one overtakes. On a dense screen, stills are
 * finer than moving pictures, and of those only what has changed is drawn: a spinner doesn't blur the text beside it.
 */
export class PageCanvas {
  readonly element = document.createElement("canvas");
  readonly #pen = this.element.getContext("2d", { alpha: false });
  readonly #moving = new OffscreenCanvas(1, 1);
  readonly #reader = this.#moving.getContext("2d", { alpha: false, willReadFrequently: true });
  #parts = new MovingParts();
  #movedAt = -Infinity;
  #page = { width: 0, height: 0 };
  #density = 1;

  /** Settles when the picture is on the canvas or another one has overtaken it. */
  async draw(picture: PagePicture): Promise<void> {
    const bitmap = await createImageBitmap(new Blob([picture.jpeg], { type: "image/jpeg" }));
    if (this.#density > 1) this.#drawFine(bitmap, picture);
    else this.#drawAll(bitmap, picture);
    bitmap.close();
  }

  /** How many points of the screen there are for one pixel of the page. */
  set density(density: number) {
    if (density === this.#density) return;
    this.#density = density;
    this.restart();
  }

  /** Whatever comes now is newer. */
  restart(): void {
    this.#movedAt = -Infinity;
    this.#parts = new MovingParts();
  }

  #drawAll(bitmap: ImageBitmap, picture: PagePicture): void {
    if (picture.time < this.#movedAt) return;
    this.#movedAt = picture.time;
    this.#replace(bitmap, picture);
  }

  #drawFine(bitmap: ImageBitmap, picture: PagePicture): void {
    const { width, height, time, isStill } = picture;
    const isOfOtherSize = width !== this.#page.width || height !== this.#page.height;
    if (!isStill && time < this.#movedAt) return;
    if (isStill || isOfOtherSize) this.#replace(bitmap, picture);
    if (isStill) return this.#drawMovesSince(time);
    const before = this.#movedAt;
    this.#movedAt = time;
    this.#read(bitmap, time);
    if (!isOfOtherSize) this.#drawMovesSince(before);
  }

  #replace(bitmap: ImageBitmap, { width, height }: PagePicture): void {
    const { element } = this;
    this.#page = { width, height };
    // Setting it clears the canvas, even to the same.
    if (element.width !== bitmap.width) element.width = bitmap.width;
    if (element.height !== bitmap.height) element.height = bitmap.height;
    element.style.width = `${width}px`;
    element.style.height = `${height}px`;
    this.#pen?.drawImage(bitmap, 0, 0);
  }

  #read(bitmap: ImageBitmap, time: number): void {
    const { width, height } = bitmap;
    if (!this.#reader) return;
    if (this.#moving.width !== width) this.#moving.width = width;
    if (this.#moving.height !== height) this.#moving.height = height;
    this.#reader.drawImage(bitmap, 0, 0);
    const { data } = this.#reader.getImageData(0, 0, width, height);
    this.#parts.read(new Uint32Array(data.buffer), width, time);
  }

  #drawMovesSince(time: number): void {
    const [scaleX, scaleY] = [this.element.width / this.#moving.width, this.element.height / this.#moving.height];
    for (const { x, y, width, height } of this.#parts.changedSince(time)) {
      this.#pen?.drawImage(this.#moving, x, y, width, height, x * scaleX, y * scaleY, width * scaleX, height * scaleY);
    }
  }
}
