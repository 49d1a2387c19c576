/** What the newest reading has found in this document. */
export const found = {
  /** All that can be used, numbered or not, in the order of the page. */
  usable: [] as Element[],
  /** What some of these stand in, which is named like them and tells their state: the entry of a menu around its link. */
  wrappers: new Map<Element, Element>(),
  /** What the mouse could drag. */
  draggable: [] as Element[],
  /** Large parts that are only drawn, and hold nothing that can be read or used. */
  drawn: [] as Element[],
  /** Home-made elements that show no inside: it may be closed to scripts. */
  closed: [] as Element[],
};

/** What the host uses as well, or what must outlast this program when the studio is updated beside an open page. */
interface SharedWorld {
  __vyraElementMap?: Map<string, Element> | undefined;
  daravorFrames?: Element[];
  /** The highest number that any run has given here. */
  daravorLastNumber?: number;
  /** The host's: opens the closed ones among these to the scripts of this world. Answers whether there are new ones. */
  daravorOpenParts?(elements: Element[]): Promise<boolean>;
}

export const shared = globalThis as SharedWorld;

/** The elements of the newest reading, by number. */
export function numbered(): Map<string, Element> {
  return shared.__vyraElementMap ?? new Map<string, Element>();
}

/** The frames of this document: the way into one is its place in here. */
export function frames(): Element[] {
  return shared.daravorFrames ?? [];
}

export function countFrames(): number {
  return frames().length;
}
