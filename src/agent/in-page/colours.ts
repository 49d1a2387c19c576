import { perReading } from "./reading.ts";
import { parentOf } from "./tree.ts";

/** Red, green, blue and how opaque it is, each up to 255. */
type Colour = readonly number[];

const colours = new Map<string, Colour>();
let brush: OffscreenCanvasRenderingContext2D | null = null;

export function readColour(text: string): Colour {
  const known = colours.get(text);
  if (known) return known;
  const numbers = /^rgba?\(([\d.]+), ([\d.]+), ([\d.]+)(?:, ([\d.]+))?\)$/.exec(text)?.slice(1);
  const colour = numbers?.map((part, index) => Number(part ?? 1) * (index === 3 ? 255 : 1)) ?? paint(text);
  colours.set(text, colour);
  return colour;
}

function paint(text: string): Colour {
  brush ??= new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
  if (!brush) return [0, 0, 0, 255];
  brush.clearRect(0, 0, 1, 1);
  brush.fillStyle = text;
  brush.fillRect(0, 0, 1, 1);
  return [...brush.getImageData(0, 0, 1, 1).data];
}

const backgrounds = perReading(() => new Map<Element, Colour | null>());
const canvas = perReading(() => {
  const isPlainPage = window === top && /^(?:normal|light)/.test(getComputedStyle(document.documentElement).colorScheme);
  return isPlainPage ? [255, 255, 255, 255] : null;
});

/** Null where it isn't one colour, or nobody knows. */
export function backgroundOf(element: Element, style = getComputedStyle(element)): Colour | null {
  const known = backgrounds().get(element);
  if (known !== undefined) return known;
  const { backgroundColor, backgroundImage } = style;
  const colour = readColour(backgroundColor);
  const [, , , opacity = 255] = colour;
  const found = backgroundImage !== "none" || (opacity > 0 && opacity < 255) ? null : opacity === 255 ? colour : behind(element);
  backgrounds().set(element, found);
  return found;
}

function behind(element: Element): Colour | null {
  let around = parentOf(element);
  if (around instanceof ShadowRoot) around = around.host;
  return around instanceof Element ? backgroundOf(around) : canvas();
}
