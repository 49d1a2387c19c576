import type { ActivityLogEntry } from "../core/contract.ts";

/** A numbered element, in the page's on-screen pixels. */
export interface ElementBoundingBox {
  /** As the last reading numbered it: "12". */
  id: string;
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WebcamCaptureResult {
  ok: boolean;
  snapshotUrl?: string;
  message: string;
}

export interface VisionFields {
  /** The picture, a data address, that the next request to the model takes along. */
  pendingWebcamSnapshotForAi: string | null;
  lastWebcamSnapshotUrl: string;
  webcamStream: MediaStream | null;
  /** The camera stays on between two pictures. */
  webcamActive: boolean;
}

export interface VisionMethods {
  /** Keeps a picture of the page for the model, with the numbers of its elements unless a clean one is wanted. */
  captureSetOfMarkScreenshotForVision(options?: { cleanNoBadges?: boolean }): Promise<boolean>;
  /** A plain picture of the page as a data address; "" when there is none. */
  captureCurrentScreenshotBase64(): Promise<string>;
  /** "snapshot", "stop_stream", or anything else for a camera that stays on. */
  captureOrToggleWebcam(mode?: string, signal?: AbortSignal): Promise<WebcamCaptureResult>;
  /** Has the host keep a small picture of the page for a line of the log. No step waits for it. */
  keepStepFrame(entry: Pick<ActivityLogEntry, "actionType" | "summary" | "url">): void;
  /** Gives the waiting picture once. */
  takePendingPicture(): string | null;
}
