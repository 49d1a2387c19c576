// Not built yet.
import type { DockedBrowserAgent } from "../core/contract.ts";
import type { VisionFields, VisionMethods } from "./vision-contract.ts";

export function createVisionFields(): VisionFields {
  return {
    lastElementBoundingBoxes: [],
    pendingWebcamSnapshotForAi: null,
    lastWebcamSnapshotUrl: "",
    webcamStream: null,
    webcamActive: false,
  };
}

export function makeVisionMethods(_agent: DockedBrowserAgent): VisionMethods {
  return {
    captureSetOfMarkScreenshotForVision: async () => false,
    captureCurrentScreenshotBase64: async () => "",
    captureOrToggleWebcam: async () => ({ ok: false, message: "Webcam access failed: Camera not available" }),
    takePendingPicture: () => null,
  };
}
