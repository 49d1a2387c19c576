import type { FaceCalibration } from "./face-bundle.ts";

/** Where eyes and mouth mostly are: the owner moves them from there. */
export const usualPoints: FaceCalibration = {
  leftSocket: [0.38, 0.56], rightSocket: [0.62, 0.56], leftIris: [0.38, 0.56], rightIris: [0.62, 0.56],
  noseBridgeY: 0.56, mouthCenterX: 0.5, mouthCenterY: 0.33,
};
