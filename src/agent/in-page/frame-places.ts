import { coverOf } from "./boxes.ts";

/** Where a frame lies in its document, in that one's pixels. */
export interface FramePlace {
  x: number;
  y: number;
  /** Of the part that can be seen. */
  width: number;
  height: number;
  /** How large a pixel of the frame is. */
  scale: number;
  /** Something lies over it, so that nobody sees it. */
  isCovered: boolean;
  /** Whose page it shows, as far as the element says. */
  host: string;
}

/** Null for one that shows nothing to read. */
export function placeOfFrame(frame: HTMLIFrameElement): FramePlace | null {
  const { left, top, width, height } = frame.getBoundingClientRect();
  // Smaller ones only count visitors.
  if (width < 24 || height < 16 || isAdvertisement(frame)) return null;
  const scale = width / (frame.offsetWidth || width);
  return {
    x: left + frame.clientLeft * scale, y: top + frame.clientTop * scale, width, height, scale, isCovered: coverOf(frame) !== null,
    host: URL.parse(frame.src, location.href)?.host ?? "",
  };
}

function isAdvertisement(frame: HTMLIFrameElement): boolean {
  const names = ["title", "aria-label", "name", "id"].map((name) => frame.getAttribute(name)).join(" ");
  return /\badvertisement\b|\bad content\b|google_ads_/i.test(names);
}
