import { boxOf } from "./boxes.ts";
import { step } from "./step.ts";

/** Of so many points, a photo may be that of a bill or a letter. */
const fewest = { width: 600, height: 400 };
/** Smaller ones are signs and faces. */
const leastShown = 40;
/** Letters that are made smaller than that can't be read any more. */
const mostReduced = 2.5;
const [mostPhotos, farthest] = [2, 500];

/** Those that the page shows too small to be read, nearest to what the step is about. */
export function unreadablePhotos(images: readonly HTMLImageElement[]): HTMLImageElement[] {
  const aim = step.target?.isConnected ? boxOf(step.target) : null;
  const distanceOf = (photo: Element) => (aim ? distance(boxOf(photo), aim) : 0);
  return images.filter((photo) => isUnreadable(photo) && distanceOf(photo) < farthest).toSorted((one, other) => distanceOf(one) - distanceOf(other)).slice(0, mostPhotos);
}

function isUnreadable(photo: HTMLImageElement): boolean {
  const { complete, naturalWidth, naturalHeight } = photo;
  const { width } = boxOf(photo);
  return complete && naturalWidth >= fewest.width && naturalHeight >= fewest.height && width >= leastShown && naturalWidth / width > mostReduced;
}

/** Between the edges of two boxes. */
function distance(one: DOMRect, other: DOMRect): number {
  return Math.hypot(Math.max(one.left - other.right, other.left - one.right, 0), Math.max(one.top - other.bottom, other.top - one.bottom, 0));
}
