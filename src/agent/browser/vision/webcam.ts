import { pause } from "#common/pause.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import type { WritableAgent } from "../core/contract.ts";
import type { VisionFields, VisionMethods, WebcamCaptureResult } from "./vision-contract.ts";

const warmUpMs = 320;
const longestStartMs = 3000;

/** One request after the other, so that none leaves a camera on that another has opened. */
export function makeWebcam(agent: WritableAgent<VisionFields>): VisionMethods["captureOrToggleWebcam"] {
  let last: Promise<unknown> = Promise.resolve();
  return (mode = "snapshot", signal) => {
    const result = last.then(() => use(mode, signal));
    last = result;
    return result;
  };

  async function use(mode: string, signal?: AbortSignal): Promise<WebcamCaptureResult> {
    if (mode === "stop_stream") {
      turnOff();
      return { ok: true, message: "Webcam turned off." };
    }
    const wasOpen = agent.webcamStream?.active === true;
    try {
      if (globalThis.isSecureContext === false) throw new Error("Browsers allow no camera here: the way to your computer isn't encrypted.");
      const size = { width: { ideal: 640 }, height: { ideal: 480 } };
      const stream = wasOpen && agent.webcamStream ? agent.webcamStream : await navigator.mediaDevices.getUserMedia({ video: size, audio: false });
      agent.webcamStream = stream;
      // It was unplugged, or the owner has taken the leave back in the browser itself.
      for (const track of stream.getTracks()) track.onended = turnOff;
      // The browser has asked the owner, who may answer long after the step was stopped.
      signal?.throwIfAborted();
      const snapshotUrl = await takeStill(stream);
      signal?.throwIfAborted();
      agent.lastWebcamSnapshotUrl = snapshotUrl;
      agent.pendingWebcamSnapshotForAi = snapshotUrl;
      if (mode === "snapshot" && !agent.webcamActive) stop();
      else agent.webcamActive = true;
      agent.emit();
      const message = mode === "snapshot"
        ? "Captured live snapshot from webcam and attached image for Vision analysis."
        : `Webcam live stream active (${mode}).`;
      return { ok: true, snapshotUrl, message };
    } catch (error) {
      if (!wasOpen) stop();
      return { ok: false, message: `Webcam access failed: ${reasonOf(error, "Camera not available")}` };
    }
  }

  function turnOff(): void {
    stop();
    agent.emit();
  }

  function stop(): void {
    for (const track of agent.webcamStream?.getTracks() ?? []) track.stop();
    agent.webcamStream = null;
    agent.webcamActive = false;
  }
}

async function takeStill(stream: MediaStream): Promise<string> {
  const video = document.createElement("video");
  Object.assign(video, { muted: true, playsInline: true, srcObject: stream });
  try {
    // A camera that gives no picture must not keep the next request waiting, which may be to turn it off.
    await Promise.race([video.play().catch(() => {}), pause(longestStartMs)]);
    await pause(warmUpMs);
    const canvas = document.createElement("canvas");
    canvas.width = video.videoWidth || 640;
    canvas.height = video.videoHeight || 480;
    canvas.getContext("2d")?.drawImage(video, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/jpeg", 0.82);
  } finally {
    video.srcObject = null;
  }
}
