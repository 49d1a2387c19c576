const side = 32;

interface Part {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Knows when each part of a moving picture has changed. */
export class MovingParts {
  #pixels = new Uint32Array();
  #width = 0;
  #changedAt: number[] = [];

  /** Looks at the next picture, one number for each pixel, and keeps a copy. */
  read(pixels: Uint32Array<ArrayBuffer>, width: number, time: number): void {
    const before = this.#pixels;
    const isOfOtherSize = width !== this.#width || pixels.length !== before.length;
    const columns = Math.ceil(width / side);
    this.#width = width;
    if (isOfOtherSize) {
      this.#pixels = pixels.slice();
      this.#changedAt = Array.from({ length: columns * Math.ceil(pixels.length / width / side) }, () => time);
      return;
    }
    for (let start = 0, row = 0; start < pixels.length; start += width, row += 1) {
      const firstTile = Math.floor(row / side) * columns;
      for (let column = 0; column < columns; column += 1) {
        if (this.#changedAt[firstTile + column] === time) continue;
        const end = start + Math.min(width, (column + 1) * side);
        let place = start + column * side;
        while (place < end && pixels[place] === before[place]) place += 1;
        if (place < end) this.#changedAt[firstTile + column] = time;
      }
    }
    before.set(pixels);
  }

  /** What has changed after this time. Neighbours in a row are one part. */
  changedSince(time: number): Part[] {
    const columns = Math.ceil(this.#width / side);
    const parts: Part[] = [];
    this.#changedAt.forEach((changedAt, tile) => {
      if (changedAt <= time) return;
      const [x, y] = [(tile % columns) * side, Math.floor(tile / columns) * side];
      const last = parts.at(-1);
      if (last?.y === y && last.x + last.width === x) last.width += side;
      else parts.push({ x, y, width: side, height: side });
    });
    return parts;
  }
}
