import { z } from "zod";

/** A whole set: each face has these pictures, whether it is built in or the owner's own. */
export const faceFrames = ["neutral", "blink", "happy", "pout", "talk_small", "talking"] as const;
export type FaceFrame = (typeof faceFrames)[number];

export const faceCategories = ["realistic_3d", "anime_3d", "cartoon_3d", "cute_2d"] as const;
/** The art style of a face. */
export type FaceCategory = (typeof faceCategories)[number];

/** Shares of the portrait's width from the left, and of its height from below. */
const point = z.tuple([z.number(), z.number()]);

export const faceCalibrationSchema = z.object({
  leftSocket: point,
  rightSocket: point,
  leftIris: point,
  rightIris: point,
  noseBridgeY: z.number(),
  mouthCenterX: z.number(),
  mouthCenterY: z.number(),
  /** Nobody is sure of the eyes. The owner's own hand is. */
  gazeConfidenceLow: z.boolean().optional(),
});
/** Where eyes and mouth are in a portrait. */
export type FaceCalibration = z.infer<typeof faceCalibrationSchema>;

/** A bot's face: its portrait and one picture for each expression, by name. Names that begin with "_" hold no picture. */
export const faceBundleSchema = z.looseObject({
  neutral: z.string(),
  calibration: faceCalibrationSchema.optional().catch(undefined),
  _rigVersion: z.string().optional().catch(undefined),
});
export type FaceBundle = z.infer<typeof faceBundleSchema>;

/** Pictures of an older kind don't fit together with today's. */
export const faceRigVersion = "v7_ai_calibrated";

/** Whether the face can blink, smile and speak. */
export function isStudioAi6FrameBundle(bundle: FaceBundle | null | undefined): bundle is FaceBundle & Record<FaceFrame, string> {
  return faceFrames.every((name) => typeof bundle?.[name] === "string" && bundle[name] !== "");
}
