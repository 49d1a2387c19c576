/*
 * Draws an expression by working backwards: for each pixel of the new picture it asks which place
 * of the portrait is seen there. uprightFace turns the shape into pixel measures with the lean of
 * the head taken out, bendOf moves the place asked for, and paint turns it into a colour. The
 * portrait is only read, and the result starts as a copy of it, so pixels that don't move stay
 * exact. Mouth, corners and eyes work one after another on the same Source object, each on what
 * the last one left.
 */
import type { FaceFrame } from "#common/bots/face-bundle.ts";
import { middleOf, type FaceShape, type Point } from "./face-shape.ts";

/** How far each part moves: 1 closes the eyes; the others are shares of the mouth's width. */
interface Expression {
  eyesClosed?: number;
  /**
   * With a mouth 100 pixels wide, 0.25 opens a gap of 25 pixels at its middle.
   */
  mouthOpen?: number;
  /** The corners of the mouth go outwards, or with a minus inwards, and up. */
  cornersOut?: number;
  cornersUp?: number;
}

/**
 * The Record type demands an entry for any frame that is added to FaceFrame.
 */
const expressions: Record<FaceFrame, Expression> = {
  neutral: {},
  blink: { eyesClosed: 1 },
  happy: { eyesClosed: 0.22, cornersOut: 0.07, cornersUp: 0.1 },
  pout: { cornersOut: -0.13, cornersUp: -0.05 },
  talk_small: { mouthOpen: 0.11 },
  talking: { mouthOpen: 0.25, cornersOut: -0.04 },
};

/** Red, green and blue of an open mouth, at its roof and on the tongue. */
const roof = [46, 14, 16] as const;
const tongue = [118, 46, 48] as const;

/**
 * Only these three fields are needed, so a plain object will do where there is no canvas.
 */
type Pixels = Pick<ImageData, "data" | "width" | "height">;

/** The portrait with another expression: what moves takes the picture around it along. */
export function drawExpression({ data, width, height }: Pixels, shape: FaceShape, frame: FaceFrame): Uint8ClampedArray<ArrayBuffer> {
  // A copy: the bending must read from the untouched portrait, not from pixels already moved. It
  // also supplies the alpha, which paint never writes.
  const drawn = new Uint8ClampedArray(data);
  if (frame === "neutral") return drawn;
  const face = uprightFace(shape, width, height);
  const bend = bendOf(face, expressions[frame]);
  // Far enough for the pull of the corners and the jaw to fade out: 1.6 mouth widths away, the
  // corner pull is down to about 0.00002 of its strength. A smaller reach would leave a visible
  // edge.
  const reach = face.mouthWidth * 1.6;
  // The area is a rectangle in the upright face, which is slanted in the picture if the head
  // leans. Its four turned corners give the box of pixels to go through, cut off at the picture's
  // edges.
  const corners = [[face.left - reach, face.top], [face.right + reach, face.top], [face.left - reach, face.bottom], [face.right + reach, face.bottom]].map(([u = 0, v = 0]) => face.toPicture(u, v));
  const from = (axis: 0 | 1) => Math.max(0, Math.floor(Math.min(...corners.map((corner) => corner[axis]))));
  const to = (axis: 0 | 1, end: number) => Math.min(end - 1, Math.ceil(Math.max(...corners.map((corner) => corner[axis]))));
  const [left, right, top, bottom] = [from(0), to(0, width), from(1), to(1, height)];
  const { cos, sin } = face;
  // One object for all: there are hundreds of thousands of pixels.
  const source: Source = { u: 0, v: 0, depth: 0, fall: 0 };
  for (let y = top; y <= bottom; y++) {
    for (let x = left; x <= right; x++) {
      // Turns the pixel into upright coordinates; the call of paint turns the place found back
      // again.
      const [u, v] = [x * cos + y * sin, y * cos - x * sin];
      source.u = u;
      source.v = v;
      // Must be reset, as the object still holds the last pixel's values. An old fall does no
      // harm: it counts only together with depth, and openMouth sets both.
      source.depth = 0;
      bend(source);
      // Nothing moved here, so the copied pixel stays without being sampled again.
      if (source.u === u && source.v === v && source.depth === 0) continue;
      paint(drawn, (y * width + x) * 4, { data, width, height }, source.u * cos - source.v * sin, source.u * sin + source.v * cos, source);
    }
  }
  return drawn;
}

interface Source {
  /** Where in the portrait the colour comes from. */
  u: number;
  v: number;
  /** How much of it is the inside of the mouth, and how far below its roof. */
  depth: number;
  fall: number;
}

type Curve = (u: number) => number;

/** The face in pixels as if the head were upright. */
function uprightFace(shape: FaceShape, width: number, height: number) {
  const pixels = ([x, y]: Point): Point => [x * width, y * height];
  // The first eye must be the one further left in the picture. The other way round, the lean would
  // come out near half a turn and the face would be measured upside down.
  const [left, right] = [pixels(middleOf(shape.eyes[0].upperLid)), pixels(middleOf(shape.eyes[1].upperLid))];
  // An eye line that drops 10 pixels over 100 gives about 0.1 radians, nearly 6 degrees.
  const lean = Math.atan2(right[1] - left[1], right[0] - left[0]);
  const [cos, sin] = [Math.cos(lean), Math.sin(lean)];
  const toPicture = (u: number, v: number): Point => [u * cos - v * sin, u * sin + v * cos];
  // The opposite of toPicture, starting from shares of the picture's size.
  const place = (point: Point): Point => {
    const [x, y] = pixels(point);
    return [x * cos + y * sin, y * cos - x * sin];
  };
  const curve = (points: readonly Point[]) => heightAlong(points.map(place));

  const eyes = shape.eyes.map(({ upperLid, lowerLid, brow }) => {
    const ends = upperLid.map((point) => place(point)[0]);
    return { from: Math.min(...ends), to: Math.max(...ends), upper: curve(upperLid), lower: curve(lowerLid), brow: curve(brow) };
  });
  const lips = shape.mouth.upperLip.map((point) => place(point)[0]);
  const [from, to] = [Math.min(...lips), Math.max(...lips)];
  const chin = place(shape.chin)[1];
  const [upper, lower] = [curve(shape.mouth.upperLip), curve(shape.mouth.lowerLip)];
  const middle = (from + to) / 2;
  // Lip thickness is taken at the mouth's middle and is at least a pixel. The outer bounds span
  // eyes and mouth, from just above the highest brow point sampled to one mouth width below the
  // chin.
  return {
    cos, sin, toPicture, eyes,
    mouth: {
      from, to, upper, lower,
      upperLip: Math.max(1, upper(middle) - place(shape.mouth.top)[1]), lowerLip: Math.max(1, place(shape.mouth.bottom)[1] - lower(middle)),
    },
    noseBase: place(shape.noseBase)[1], chin, mouthWidth: to - from,
    left: Math.min(from, ...eyes.map((eye) => eye.from)), right: Math.max(to, ...eyes.map((eye) => eye.to)),
    top: Math.min(...eyes.map((eye) => Math.min(eye.brow(eye.from), eye.brow(eye.to), eye.brow((eye.from + eye.to) / 2)))) - 2,
    bottom: chin + (to - from),
  };
}

type UprightFace = ReturnType<typeof uprightFace>;

/** Reckoned once for each column, as it is asked for with every pixel. */
function heightAlong(points: readonly Point[]): Curve {
  // Sorts a copy, because the steps below need the points from left to right and the shape must
  // stay as it is.
  const sorted = [...points].sort((one, other) => one[0] - other[0]);
  const first = sorted[0]?.[0] ?? 0;
  const heights = Array.from({ length: Math.ceil((sorted.at(-1)?.[0] ?? 0) - first) + 1 }, (_, column) => {
    const next = Math.max(1, sorted.findIndex(([x]) => x >= first + column));
    const [[fromX, fromY], [toX, toY]] = [sorted[next - 1] as Point, (sorted[next] ?? sorted.at(-1)) as Point];
    // Two points in the same column would mean a division by zero, so the second one's height is
    // taken.
    return toX <= fromX ? toY : fromY + ((toY - fromY) * Math.min(1, (first + column - fromX) / (toX - fromX)));
  });
  const last = heights.length - 1;
  return (u) => {
    // Left or right of the curve, the nearest end column counts. Between columns the height is
    // blended: 2.25 columns in, it is three quarters of column 2 and one quarter of column 3.
    const column = Math.min(last, Math.max(0, u - first));
    const before = Math.floor(column);
    const height = heights[before] ?? 0;
    return height + ((heights[before + 1] ?? height) - height) * (column - before);
  };
}

/** Tells for a place of the new picture which one of the portrait is seen there. */
function bendOf(face: UprightFace, { eyesClosed = 0, mouthOpen = 0, cornersOut = 0, cornersUp = 0 }: Expression) {
  const { mouth, mouthWidth } = face;
  const corners = [{ u: mouth.from, side: -1 }, { u: mouth.to, side: 1 }].map(({ u, side }) => ({ u, v: mouth.upper(u), side }));
  // A bell curve with a spread of 0.34 mouth widths: at that distance from a corner, about 61% of
  // the pull is left.
  const softness = 2 * (mouthWidth * 0.34) ** 2;

  return (source: Source): void => {
    if (mouthOpen > 0) openMouth(face, mouthOpen * mouthWidth, source);
    if (cornersOut !== 0 || cornersUp !== 0) {
      // Both corners measure from the same place; otherwise the second would start from where the
      // first had already moved it.
      const { u: beforeU, v: beforeV } = source;
      for (const corner of corners) {
        const pull = Math.exp(-((beforeU - corner.u) ** 2 + (beforeV - corner.v) ** 2) / softness) * mouthWidth;
        // The signs look reversed because this is where the colour is fetched. For "happy" and a
        // mouth 100 wide, the right corner fetches from about 7 pixels to the left and 10 below,
        // so the corner shows up further right and higher.
        source.u -= corner.side * cornersOut * pull;
        source.v += cornersUp * pull;
      }
    }
    if (eyesClosed > 0) closeEyes(face, eyesClosed, source);
  };
}

function closeEyes({ eyes }: UprightFace, closed: number, source: Source): void {
  // Only columns strictly within an eye are changed.
  const eye = eyes.find(({ from, to }) => source.u > from && source.u < to);
  if (!eye) return;
  const { u, v } = source;
  // Near the corners the two lid curves may cross; the lower one is then held at the upper, so the
  // opening is never negative.
  const [upper, lower] = [eye.upper(u), Math.max(eye.upper(u), eye.lower(u))];
  // The upper lid does most of the way. With lids at 100 and 120 they meet at 116.4; a blink
  // brings both there, while "happy" only brings them to about 103.6 and 119.2.
  const meeting = upper + (lower - upper) * 0.82;
  const [upperNow, lowerNow] = [upper + (meeting - upper) * closed, lower + (meeting - lower) * closed];
  // The lashes go along as they are; only the lid above them is stretched.
  const lashes = (eye.to - eye.from) * 0.07;
  // Kept above the lashes, so that there is always some lid to stretch. At brow and cheek the new
  // heights equal the old ones, which avoids a seam.
  const brow = Math.min(eye.brow(u), upper - lashes * 2);
  const cheek = lower + (eye.to - eye.from) * 0.5;
  if (v < brow || v > cheek) return;
  // With the brow at 70, the upper lid at 100 and an eye 60 wide, a blink spreads 70 to 95.8 of
  // the portrait over 70 to 112.2. The lashes follow from 95.8 on, moved by 16.4, so the bands
  // join. Between the lids the eye stays as it is.
  if (v < upperNow - lashes) source.v = stretched(v, brow, upperNow - lashes, brow, upper - lashes);
  else if (v <= upperNow) source.v = v - upperNow + upper;
  else if (v >= lowerNow) source.v = stretched(v, lowerNow, cheek, lower, cheek);
}

function openMouth({ mouth, noseBase, chin, mouthWidth }: UprightFace, gap: number, source: Source): void {
  const { u, v } = source;
  // Runs from -1 at the left corner of the mouth to 1 at the right.
  const across = (2 * (u - mouth.from)) / mouthWidth - 1;
  // The jaw is wider than the mouth, and takes the chin along.
  const jaw = Math.exp(-(across ** 2) / 1.1) * gap;
  // Full at the middle and nothing at the corners, so the opening closes there; halfway to a
  // corner it is still about 0.84.
  const inside = Math.abs(across) < 1 ? (1 - across ** 2) ** 0.6 : 0;
  const [upper, lower] = [mouth.upper(u), Math.max(mouth.upper(u), mouth.lower(u))];
  // The lower lip does most of the moving: a gap of 25 lifts the upper lip by 3.5 and drops the
  // lower by 21.5 at the middle.
  const [rise, fall] = [0.14 * gap * inside, 0.86 * gap * inside];
  const [upperNow, lowerNow] = [upper - rise, lower + fall];
  const [upperLip, lowerLip] = [upper - mouth.upperLip, lower + mouth.lowerLip];
  // These limits keep the bands in order, nose, upper lip, lower lip, chin, neck, even where the
  // points found lie too close together. Each band then has some height to be stretched over.
  const nose = Math.min(noseBase, upperLip - rise - 1);
  const chinBefore = Math.max(chin, lowerLip + 2);
  // The chin drops by less than the lip, 10 pixels for a gap of 25, so the skin between them is
  // squeezed.
  const chinNow = Math.max(chinBefore + jaw * 0.4, lowerLip + fall + 1);
  const neck = chinNow + mouthWidth;
  if (v < nose || v > neck) return;
  // Lips are shifted whole, and the skin around them is stretched or squeezed to make room. The
  // chin is tested before the skin above it, because both lie below the lowered lip.
  if (v < upperLip - rise) source.v = stretched(v, nose, upperLip - rise, nose, upperLip);
  else if (v <= upperNow) source.v = v + rise;
  else if (v >= chinNow) source.v = stretched(v, chinNow, neck, chinBefore, neck);
  else if (v >= lowerLip + fall) source.v = stretched(v, lowerLip + fall, chinNow, lowerLip, chinBefore);
  else if (v >= lowerNow) source.v = v - fall;
  else {
    // The upper teeth stay with the upper lip.
    source.v = Math.min(v + rise, lower);
    // From 0 at the raised upper lip to 1 at the lowered lower one. For closed lips at 200 and a
    // gap of 25, height 210 gives 13.5 / 25 = 0.54.
    source.fall = (v - upperNow) / Math.max(1, lowerNow - upperNow);
    // What lay between the lips in the portrait is shown first; only below it does the drawn
    // inside begin.
    const belowTeeth = v + rise - lower;
    // Fades in over a pixel and a half, and fades towards the lower lip too, so that neither edge
    // looks cut out.
    source.depth = Math.min(1, Math.max(0, belowTeeth / 1.5)) * Math.min(1, (lowerNow - v) / 1.5 + 0.2);
  }
}

/** Carries a height from one stretch of the face to another. */
function stretched(v: number, from: number, to: number, newFrom: number, newTo: number): number {
  // Linear: 91.1, halfway between 70 and 112.2, becomes 82.9, halfway between 70 and 95.8. The
  // tiny minimum prevents a division by zero for an empty stretch.
  return newFrom + ((newTo - newFrom) * (v - from)) / Math.max(0.001, to - from);
}

function paint(drawn: Uint8ClampedArray, at: number, { data, width, height }: Pixels, x: number, y: number, { depth, fall }: Source): void {
  // Stops one short of the last column, as the neighbour to the right is read too. Places outside
  // the picture take the colour of its edge.
  const left = Math.min(width - 2, Math.max(0, Math.floor(x)));
  const top = Math.min(height - 2, Math.max(0, Math.floor(y)));
  const [partX, partY] = [Math.min(1, Math.max(0, x - left)), Math.min(1, Math.max(0, y - top))];
  const corner = (top * width + left) * 4;
  for (let channel = 0; channel < 3; channel++) {
    const pixel = corner + channel;
    // Blends the four pixels around the place by how near they are, since bent places seldom fall
    // on whole pixels.
    const above = (data[pixel] ?? 0) * (1 - partX) + (data[pixel + 4] ?? 0) * partX;
    const below = (data[pixel + width * 4] ?? 0) * (1 - partX) + (data[pixel + width * 4 + 4] ?? 0) * partX;
    const outside = above * (1 - partY) + below * partY;
    // Squaring keeps the roof's dark colour longer: halfway down, only a quarter of the way to the
    // tongue is done, so red is 64.
    const inside = (roof[channel] ?? 0) + ((tongue[channel] ?? 0) - (roof[channel] ?? 0)) * fall ** 2;
    drawn[at + channel] = outside * (1 - depth) + inside * depth;
  }
}
