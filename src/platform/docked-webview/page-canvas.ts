import type { PagePicture } from "./hosted-view.ts";
import { MovingParts } from "./moving-parts.ts";
import { PictureDecoder } from "./picture-decoder.ts";

/**
 * Shows the pictures of a page; a newer one overtakes. On a dense screen, stills are finer than moving pictures, and of those
 * only what has changed is drawn: a spinner doesn't blur the text beside it.
 */
export class PageCanvas {
  readonly element = document.createElement("canvas");
  readonly #pen = this.element.getContext("2d", { alpha: false });
  readonly #moving = new OffscreenCanvas(1, 1);
  readonly #movingPen = this.#moving.getContext("2d", { alpha: false });
  readonly #decoder = new PictureDecoder();
  #parts = new MovingParts();
  #movedAt = -Infinity;
  #page = { width: 0, height: 0 };
  #density = 1;

  /** Settles when the picture is on the canvas or another one has overtaken it. */
  async draw(picture: PagePicture): Promise<void> {
    const pixels = await this.#decoder.decode(picture.jpeg);
    if (this.#density > 1) this.#drawFine(pixels, picture);
    else this.#drawAll(pixels, picture);
    this.#decoder.takeBack(pixels);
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

  #drawAll(pixels: ImageData, picture: PagePicture): void {
    if (picture.time < this.#movedAt) return;
    this.#movedAt = picture.time;
    this.#replace(pixels, picture);
  }

  #drawFine(pixels: ImageData, picture: PagePicture): void {
    const { width, height, time, isStill } = picture;
    const isOfOtherSize = width !== this.#page.width || height !== this.#page.height;
    if (!isStill && time < this.#movedAt) return;
    if (isStill || isOfOtherSize) this.#replace(pixels, picture);
    if (isStill) return this.#drawMovesSince(time);
    const before = this.#movedAt;
    this.#movedAt = time;
    this.#read(pixels, time);
    if (!isOfOtherSize) this.#drawMovesSince(before);
  }

  #replace(pixels: ImageData, { width, height }: PagePicture): void {
    const { element } = this;
    this.#page = { width, height };
    // Setting it clears the canvas, even to the same.
    if (element.width !== pixels.width) element.width = pixels.width;
    if (element.height !== pixels.height) element.height = pixels.height;
    element.style.width = `${width}px`;
    element.style.height = `${height}px`;
    this.#pen?.putImageData(pixels, 0, 0);
  }

  #read(pixels: ImageData, time: number): void {
    const { width, height, data } = pixels;
    if (this.#moving.width !== width) this.#moving.width = width;
    if (this.#moving.height !== height) this.#moving.height = height;
    this.#movingPen?.putImageData(pixels, 0, 0);
    this.#parts.read(new Uint32Array(data.buffer), width, time);
  }

  #drawMovesSince(time: number): void {
    const [scaleX, scaleY] = [this.element.width / this.#moving.width, this.element.height / this.#moving.height];
    for (const { x, y, width, height } of this.#parts.changedSince(time)) {
      this.#pen?.drawImage(this.#moving, x, y, width, height, x * scaleX, y * scaleY, width * scaleX, height * scaleY);
    }
  }
}
