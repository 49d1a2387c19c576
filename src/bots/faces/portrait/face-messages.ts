import type { FaceFrame } from "#common/bots/face-bundle.ts";
import type { FaceShape } from "./face-shape.ts";

export interface FaceRequest {
  requestId: number;
  /** Null only gets ready for the first one. */
  picture: Blob | null;
  /** It is a portrait already, of which nothing is cut away. */
  isPortrait: boolean;
  /** Where eyes and mouth are known, nobody looks for them. */
  shape?: FaceShape | undefined;
}

export interface DrawnFace {
  frames: Record<FaceFrame, Blob>;
  /** Missing where there is no face in the picture. */
  shape?: FaceShape | undefined;
}

export type FaceAnswer = { requestId: number } & ({ ok: true; face: DrawnFace } | { ok: false; error: string });
