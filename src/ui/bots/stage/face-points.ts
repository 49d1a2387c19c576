import type { FaceBundle, FaceCalibration, FaceFrame } from "#common/bots/face-bundle.ts";

export type Landmark = "leftEye" | "rightEye" | "nose" | "mouth";

/** The owner's hand puts a landmark to a place, told in shares of the picture from its upper left corner. */
export function moveLandmark(calibration: FaceCalibration, landmark: Landmark, x: number, y: number): FaceCalibration {
  const place: [number, number] = [inside(x), inside(1 - y)];
  const moved = {
    leftEye: { leftSocket: place, leftIris: place },
    rightEye: { rightSocket: place, rightIris: place },
    nose: { noseBridgeY: place[1] },
    mouth: { mouthCenterX: place[0], mouthCenterY: place[1] },
  }[landmark];
  return { ...calibration, ...moved, gazeConfidenceLow: false };
}

const inside = (share: number) => Math.min(0.88, Math.max(0.12, share));

/** Of the width of a small face, what lies between its eyes. */
const eyesApart = 0.34;
const mostEnlarged = 2.4;

/** Moves a small picture closer, so that it shows the face and little else. */
export function closeUp({ calibration }: FaceBundle): string | undefined {
  if (!calibration) return undefined;
  const { leftSocket, rightSocket, mouthCenterY } = calibration;
  const scale = Math.min(mostEnlarged, Math.max(1, eyesApart / Math.max(0.01, rightSocket[0] - leftSocket[0])));
  // The hair belongs to the face: its middle lies a little above the eyes.
  const middleX = (leftSocket[0] + rightSocket[0]) / 2;
  const middleY = 1 - (leftSocket[1] + (leftSocket[1] - mouthCenterY) * 0.2);
  const free = (scale - 1) / 2;
  const shift = (middle: number) => Math.round(Math.min(free, Math.max(-free, (0.5 - middle) * scale)) * 1000) / 10;
  return `translate(${shift(middleX)}%, ${shift(middleY)}%) scale(${scale.toFixed(3)})`;
}

const nearest: Partial<Record<FaceFrame, FaceFrame>> = { talking: "talk_small", talk_small: "talking" };

/** A face that hasn't all pictures shows the one that comes nearest. */
export function pictureOf(face: FaceBundle, frame: FaceFrame): string {
  const found = [frame, nearest[frame] ?? "neutral"].map((name) => face[name]).find((picture) => typeof picture === "string" && picture);
  return typeof found === "string" ? found : face.neutral;
}
