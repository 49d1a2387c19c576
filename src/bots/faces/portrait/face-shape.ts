/*
 * Turns what is known about a face into curves and points for eyes, brows, mouth, nose and chin,
 * in shares of the picture counted from the upper left. The curves come from the points of a net,
 * or are drawn with usual proportions around a calibration. A calibration counts heights from
 * below, so each step between the two forms turns y into 1 - y. For a saved face, the parts of the
 * stored shape are moved by the difference between its own calibration and the present one.
 */
import { z } from "zod";
import type { FaceBundle, FaceCalibration } from "#common/bots/face-bundle.ts";

/** Shares of the picture, from its upper left corner. */
const pointSchema = z.tuple([z.number(), z.number()]);
export type Point = z.infer<typeof pointSchema>;
const curveSchema = z.array(pointSchema).min(2);

/** Curves run from left to right. */
const faceShapeSchema = z.object({
  /** The one at the left of the picture first. */
  eyes: z.tuple([
    z.object({ upperLid: curveSchema, lowerLid: curveSchema, brow: curveSchema }),
    z.object({ upperLid: curveSchema, lowerLid: curveSchema, brow: curveSchema }),
  ]),
  /** Where the lips meet, or the edges of the open mouth. */
  mouth: z.object({ upperLip: curveSchema, lowerLip: curveSchema, top: pointSchema, bottom: pointSchema }),
  noseBridge: pointSchema,
  noseBase: pointSchema,
  chin: pointSchema,
});
/** What moves in a face. */
export type FaceShape = z.infer<typeof faceShapeSchema>;
type Eye = FaceShape["eyes"][0];

/** The numbers of these points in the net that is laid over a face. */
const net = {
  eyes: [
    { upperLid: [33, 246, 161, 160, 159, 158, 157, 173, 133], lowerLid: [33, 7, 163, 144, 145, 153, 154, 155, 133], brow: [46, 53, 52, 65, 55] },
    { upperLid: [362, 398, 384, 385, 386, 387, 388, 466, 263], lowerLid: [362, 382, 381, 380, 374, 373, 390, 249, 263], brow: [285, 295, 282, 283, 276] },
  ],
  upperLip: [78, 191, 80, 81, 82, 13, 312, 311, 310, 415, 308],
  lowerLip: [78, 95, 88, 178, 87, 14, 317, 402, 318, 324, 308],
  mouthTop: 0, mouthBottom: 17, noseBridge: 168, noseBase: 2, chin: 152,
} as const;

/**
 * Nothing is scaled here, so the points must already be shares of the portrait, in the order of
 * the net.
 */
export function shapeFromNet(points: readonly Point[]): FaceShape {
  // A number without a point falls to the middle of the picture. The highest number in the net is
  // 466, so a mesh of 468 points never needs this.
  const at = (number: number): Point => points[number] ?? [0.5, 0.5];
  const along = (numbers: readonly number[]) => numbers.map(at);
  const eye = ({ upperLid, lowerLid, brow }: (typeof net.eyes)[number]): Eye => ({ upperLid: along(upperLid), lowerLid: along(lowerLid), brow: along(brow) });
  return {
    eyes: [eye(net.eyes[0]), eye(net.eyes[1])],
    mouth: { upperLip: along(net.upperLip), lowerLip: along(net.lowerLip), top: at(net.mouthTop), bottom: at(net.mouthBottom) },
    noseBridge: at(net.noseBridge), noseBase: at(net.noseBase), chin: at(net.chin),
  };
}

/** The owner has said where eyes and mouth are: the rest is as in most faces. */
export function usualShape({ leftSocket, rightSocket, noseBridgeY, mouthCenterX, mouthCenterY }: FaceCalibration): FaceShape {
  // The other sizes are multiples of this distance. The lower limit keeps them above zero where
  // both sockets coincide or have changed places.
  const apart = Math.max(0.05, rightSocket[0] - leftSocket[0]);
  const middleX = (leftSocket[0] + rightSocket[0]) / 2;
  const mouthY = 1 - mouthCenterY;
  // Nine points, with the ends at y and the middle `height` above it, as y grows downwards. A
  // negative height bends the curve down, as for the lower lid, and 0 gives a straight line.
  const arch = (x: number, y: number, width: number, height: number): Point[] =>
    [-1, -0.75, -0.5, -0.25, 0, 0.25, 0.5, 0.75, 1].map((step) => [x + (step * width) / 2, y - height * (1 - step * step)]);
  // With the sockets 0.3 apart, an eye is 0.144 wide, its upper lid rises by 0.03 and its brow
  // starts 0.066 higher.
  const eye = ([x, fromBelow]: Point): Eye => {
    const y = 1 - fromBelow;
    const width = apart * 0.48;
    return {
      upperLid: arch(x, y, width, apart * 0.1), lowerLid: arch(x, y, width, apart * -0.07),
      brow: arch(x, y - apart * 0.22, width, apart * 0.05),
    };
  };
  // Both lips share one flat line, which is a closed mouth.
  const lips = arch(mouthCenterX, mouthY, apart * 0.72, 0);
  return {
    eyes: [eye(leftSocket), eye(rightSocket)],
    mouth: { upperLip: lips, lowerLip: lips, top: [mouthCenterX, mouthY - apart * 0.11], bottom: [mouthCenterX, mouthY + apart * 0.15] },
    noseBridge: [middleX, 1 - noseBridgeY],
    noseBase: [mouthCenterX, mouthY - apart * 0.3],
    chin: [mouthCenterX, mouthY + apart * 0.62],
  };
}

/**
 * Sockets and mouth are the averages of their curves' points. No iris is known here, so each one
 * gets the place of its socket.
 */
export function calibrationOf({ eyes: [left, right], mouth, noseBridge }: FaceShape): FaceCalibration {
  const fromBelow = ([x, y]: Point): Point => [x, 1 - y];
  const middle = ({ upperLid, lowerLid }: Eye) => fromBelow(middleOf([...upperLid, ...lowerLid]));
  const [leftSocket, rightSocket] = [middle(left), middle(right)];
  const [mouthCenterX, mouthCenterY] = fromBelow(middleOf([...mouth.upperLip, ...mouth.lowerLip]));
  return { leftSocket, leftIris: leftSocket, rightSocket, rightIris: rightSocket, noseBridgeY: 1 - noseBridge[1], mouthCenterX, mouthCenterY };
}

/** The shape that was found in the portrait, brought to where the owner has put eyes and mouth since. */
export function shapeOf({ _shape, calibration }: FaceBundle): FaceShape | undefined {
  const found = faceShapeSchema.safeParse(_shape).data;
  // Without a usable stored shape, the calibration alone gives a usual one. Without a calibration
  // there is nothing to go by, and the result is undefined.
  if (!found || !calibration) return calibration && usualShape(calibration);
  const before = calibrationOf(found);
  const moved = <Part>(part: Part, [x, y]: Point): Part => movedBy(part, x, y) as Part;
  // The y is subtracted the other way round, since calibrations count from below: a socket that
  // goes from 0.6 to 0.65 gives -0.05, which is up in the picture.
  const shift = (now: Point, then: Point): Point => [now[0] - then[0], then[1] - now[1]];
  const mouthShift = shift([calibration.mouthCenterX, calibration.mouthCenterY], [before.mouthCenterX, before.mouthCenterY]);
  return {
    eyes: [
      moved(found.eyes[0], shift(calibration.leftSocket, before.leftSocket)),
      moved(found.eyes[1], shift(calibration.rightSocket, before.rightSocket)),
    ],
    mouth: moved(found.mouth, mouthShift),
    noseBridge: [found.noseBridge[0], 1 - calibration.noseBridgeY],
    noseBase: moved(found.noseBase, mouthShift),
    chin: moved(found.chin, mouthShift),
  };
}

/**
 * An array that starts with a number is a point and gets moved. Other arrays and objects are
 * walked through and built anew, so the part that was passed in stays unchanged.
 */
function movedBy(part: unknown, x: number, y: number): unknown {
  if (Array.isArray(part)) return typeof part[0] === "number" ? [part[0] + x, Number(part[1]) + y] : part.map((inner) => movedBy(inner, x, y));
  return Object.fromEntries(Object.entries(part as object).map(([name, inner]) => [name, movedBy(inner, x, y)]));
}

/**
 * The average of each axis. An empty list would give NaN.
 */
export function middleOf(points: readonly Point[]): Point {
  const sum = (axis: 0 | 1) => points.reduce((total, point) => total + point[axis], 0) / points.length;
  return [sum(0), sum(1)];
}
