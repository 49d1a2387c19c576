import { boxOf, coverOf } from "./boxes.ts";
import { step } from "./step.ts";
import { findAll, isShown, parentOf } from "./tree.ts";

/** Smaller ones are signs and faces, and hardly hold sentences. */
const [smallest, leastArea, leastShown] = [300, 45_000, 40];
/** Of so many points, a photo may be that of a bill or a letter. */
const fewest = { width: 600, height: 400 };
/** Letters that are made smaller than that can't be read any more. */
const mostReduced = 2.5;
/** So far around a window, its page can be drawn as a whole; of a longer one, less. */
const drawn = { height: 6000, far: 4000, near: 2000 };
const [mostPictures, farthestSmall] = [6, 500];

/**
 * Loaded pictures that may hold words, and that nobody can read in the page as it is drawn: a pane cuts them off, as a contract's third page, they are made too
 * small, as the photo of a bill, or they lie far out, under a banner, or folded in. The nearest to what the step is about come first.
 */
export function picturesApart(): HTMLImageElement[] {
  const aim = step.target?.isConnected ? boxOf(step.target) : null;
  const distanceOf = (picture: Element) => (aim ? distance(boxOf(picture), aim) : 0);
  const all = findAll<HTMLImageElement>("img").filter((picture) => picture.complete && picture.naturalWidth >= smallest && picture.naturalWidth * picture.naturalHeight >= leastArea);
  const apart = all.filter((picture) => (isShown(picture) ? isCutOff(picture) || isOutside(picture) || (isTooSmall(picture) && distanceOf(picture) < farthestSmall) : isFoldedIn(picture)));
  return apart.map((picture) => ({ picture, far: distanceOf(picture) })).toSorted((one, other) => one.far - other.far).slice(0, mostPictures).map(({ picture }) => picture);
}

/** To be called as a page is read. The browser would load them only once somebody gets there, and whoever judges a press sees none of them until then. */
export function loadLatePictures(): void {
  const late = findAll<HTMLImageElement>("img[loading=lazy]").filter((picture) => !picture.complete && !/\p{L}/u.test(picture.alt));
  for (const picture of late.slice(0, mostPictures)) picture.loading = "eager";
}

/** A pane that fills most of the window is the page itself, which is drawn as a whole. */
export function isCutOff(part: Element): boolean {
  const { top, bottom } = boxOf(part);
  for (let pane = parentOf(part); pane; pane = parentOf(pane)) {
    if (!(pane instanceof Element) || pane.scrollHeight <= pane.clientHeight || !/^(?:auto|scroll)$/.test(getComputedStyle(pane).overflowY)) continue;
    const box = boxOf(pane);
    const isSmall = box.width * box.height < (innerWidth * innerHeight) / 2;
    if (isSmall && (bottom > box.bottom + 12 || top < box.top - 12)) return true;
  }
  return false;
}

function isTooSmall(picture: HTMLImageElement): boolean {
  const { width } = boxOf(picture);
  const { naturalWidth, naturalHeight } = picture;
  return width >= leastShown && naturalWidth >= fewest.width && naturalHeight >= fewest.height && naturalWidth / width > mostReduced;
}

/** What has a text of its own in place of its words is told by that. */
function isOutside(picture: HTMLImageElement): boolean {
  const { left, right, top, bottom, width, height } = boxOf(picture);
  if (/\p{L}/u.test(picture.alt) || width < smallest || width * height < leastArea) return false;
  const { far, near } = drawn;
  const below = document.documentElement.scrollHeight - scrollY - innerHeight;
  const reach = Math.min(scrollY, far) + innerHeight + Math.min(below, far) > drawn.height ? near : far;
  const isInView = bottom > 0 && top < innerHeight;
  return left >= innerWidth || right <= 0 || top > innerHeight + reach || bottom < -reach || (isInView && isUnderBanner(picture));
}

function isUnderBanner(picture: Element): boolean {
  for (let cover: Node | null = coverOf(picture); cover instanceof Element; cover = parentOf(cover)) if (getComputedStyle(cover).position === "fixed") return true;
  return false;
}

function isFoldedIn(picture: HTMLImageElement): boolean {
  return !/\p{L}/u.test(picture.alt) && picture.closest("details:not([open])") !== null;
}

/** Between the edges of two boxes. */
function distance(one: DOMRect, other: DOMRect): number {
  return Math.hypot(Math.max(one.left - other.right, other.left - one.right, 0), Math.max(one.top - other.bottom, other.top - one.bottom, 0));
}
