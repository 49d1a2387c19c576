/*
 * Builds the vision part of the agent: its starting fields, and the methods for pictures of the
 * page, the camera and logged steps. A page picture goes from takePicture, through drawMarks where
 * numbers are wanted, into pendingWebcamSnapshotForAi. The webcam writes to the same field, so the
 * later picture replaces one still waiting, and takePendingPicture empties it.
 */
import { pause } from "#common/pause.ts";
import type { WritableAgent } from "../core/contract.ts";
import { drawMarks } from "./draw-marks.ts";
import { makeStepFrames } from "./step-frames.ts";
import { takePicture } from "./take-picture.ts";
import type { VisionFields, VisionMethods } from "./vision-contract.ts";
import { makeWebcam } from "./webcam.ts";

const pauseMs = 120;
const longestDrawingMs = 3000;

export function createVisionFields(): VisionFields {
  return {
    pendingWebcamSnapshotForAi: null,
    lastWebcamSnapshotUrl: "",
    webcamStream: null,
    webcamActive: false,
  };
}

export function makeVisionMethods(agent: WritableAgent<VisionFields>): VisionMethods {
  return {
    async captureSetOfMarkScreenshotForVision({ cleanNoBadges = false } = {}) {
      const isInChrome = agent.viewMode === "chrome";
      const view = isInChrome ? null : agent.getActiveWebview();
      if (!isInChrome && !view) return false;
      await pause(pauseMs);
      const picture = await takePicture(agent);
      if (!picture) return false;
      // Read only after takePicture, which may have the page read anew; boxes fetched earlier
      // could belong to an older reading.
      const boxes = agent.lastElementBoundingBoxes;
      const isPlain = cleanNoBadges || boxes.length === 0 || (!isInChrome && agent.isWebviewChallengeScreen());
      const page = view ? view.fittedPage : agent.lastChromeViewportSize;
      // When drawing fails or takes longer than 3000 ms, the picture is kept without marks, and
      // the call still succeeds.
      agent.pendingWebcamSnapshotForAi = isPlain ? picture : await Promise.race([
        drawMarks(picture, boxes, page).catch(() => picture),
        new Promise<string>((resolve) => setTimeout(resolve, longestDrawingMs, picture)),
      ]);
      return true;
    },

    captureCurrentScreenshotBase64: () => takePicture(agent),
    captureOrToggleWebcam: makeWebcam(agent),
    keepStepFrame: makeStepFrames(agent),

    takePendingPicture() {
      const picture = agent.pendingWebcamSnapshotForAi;
      agent.pendingWebcamSnapshotForAi = null;
      return picture;
    },
  };
}
