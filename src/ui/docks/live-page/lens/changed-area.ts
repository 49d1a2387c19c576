/** Such a part of the page each: small enough for a button, too large for how a letter is smoothed. */
const cellsPerSide = 100;
const clearlyOther = 24;

/** In percent of the page's width and height. */
export interface ChangedArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Where two pictures of a page differ; null where nowhere. */
export async function findChangedArea(before: string, after: string): Promise<ChangedArea | null> {
  const [one, other] = await Promise.all([readCells(before), readCells(after)]);
  return areaAround(one, other, cellsPerSide);
}

/** Both hold four numbers for each cell, row by row. */
export function areaAround(one: ArrayLike<number>, other: ArrayLike<number>, columns: number): ChangedArea | null {
  const differs = (cell: number) => [0, 1, 2].some((channel) => Math.abs((one[4 * cell + channel] ?? 0) - (other[4 * cell + channel] ?? 0)) > clearlyOther);
  const cells = Array.from({ length: one.length / 4 }, (_, cell) => cell).filter(differs);
  if (cells.length === 0) return null;
  const across = cells.map((cell) => cell % columns);
  const down = cells.map((cell) => Math.floor(cell / columns));
  const [x, y] = [Math.min(...across), Math.min(...down)];
  return { x, y, width: Math.max(...across) - x + 1, height: Math.max(...down) - y + 1 };
}

async function readCells(picture: string): Promise<Uint8ClampedArray> {
  const image = new Image();
  image.src = picture;
  await image.decode();
  const context = new OffscreenCanvas(cellsPerSide, cellsPerSide).getContext("2d");
  if (!context) throw new Error("This browser draws no pictures.");
  context.drawImage(image, 0, 0, cellsPerSide, cellsPerSide);
  return context.getImageData(0, 0, cellsPerSide, cellsPerSide).data;
}
