import { builtInCalibrations } from "./built-in-calibrations.ts";
import type { FaceCalibration } from "./face-bundle.ts";

/** Where eyes and mouth mostly are: the owner moves them from there. */
export const usualPoints = builtInCalibrations["realistic_3d"] as FaceCalibration;
