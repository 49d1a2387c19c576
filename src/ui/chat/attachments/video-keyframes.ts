/**
 * Takes still pictures and the length out of a video or sound with a video element that is never
 * put on the page: it loads the metadata, finds the duration, then seeks from place to place and
 * draws each frame on one canvas. Each wait is set up through next before the step that sets off
 * its event. The whole races a 12-second timer; lateness or a failed load gives no frames and a
 * duration of 0.
 */
export interface VideoKeyframes {
  /** As data addresses. */
  keyframes: string[];
  durationSec: number;
}

const videoPatienceMs = 12_000;
const widestFrame = 640;
const usualSec = 4;

/** A few pictures from all over a video; none when it can't be played. */
export async function extractVideoKeyframes(file: Blob, count = 5): Promise<VideoKeyframes> {
  const video = document.createElement("video");
  const address = URL.createObjectURL(file);
  const tooLate = new Promise<VideoKeyframes>((resolve) => {
    setTimeout(() => resolve({ keyframes: [], durationSec: 0 }), videoPatienceMs);
  });
  try {
    return await Promise.race([tooLate, drawFrames(video, address, count)]);
  } catch {
    return { keyframes: [], durationSec: 0 };
  } finally {
    // Makes the element let go of the file before its address is revoked, also when the timer has
    // won and drawFrames is still waiting.
    video.removeAttribute("src");
    video.load();
    URL.revokeObjectURL(address);
  }
}

async function drawFrames(video: HTMLVideoElement, address: string, count: number): Promise<VideoKeyframes> {
  Object.assign(video, { muted: true, playsInline: true, preload: "metadata" });
  const loaded = next(video, "loadedmetadata");
  video.src = address;
  await loaded;
  const durationSec = (await durationOf(video)) || usualSec;
  const canvas = document.createElement("canvas");
  canvas.width = Math.min(widestFrame, video.videoWidth || widestFrame);
  // 1920 by 1080 becomes 640 by 360. Without a picture, 0 / 0 is NaN, and 9 / 16 takes over.
  canvas.height = Math.round(canvas.width * (video.videoHeight / video.videoWidth || 9 / 16));

  const keyframes: string[] = [];
  for (let frame = 0; frame < count; frame++) {
    try {
      const seeked = next(video, "seeked");
      // The middle of each equal share: five frames of 10 seconds lie at 1, 3, 5, 7 and 9. Both
      // ends are kept 0.1 seconds away.
      video.currentTime = Math.min(Math.max(0.1, ((frame + 0.5) / count) * durationSec), Math.max(0.1, durationSec - 0.1));
      await seeked;
      canvas.getContext("2d")?.drawImage(video, 0, 0, canvas.width, canvas.height);
      keyframes.push(canvas.toDataURL("image/jpeg", 0.78));
    } catch {
      // The others may still succeed.
    }
  }
  return { keyframes, durationSec };
}

/** 0 where nobody can tell. */
async function durationOf(video: HTMLVideoElement): Promise<number> {
  if (video.duration === Infinity) {
    // What a browser has recorded says its length nowhere. The player learns it at the end.
    const seeked = next(video, "seeked");
    video.currentTime = Number.MAX_SAFE_INTEGER;
    await seeked;
  }
  return Number.isFinite(video.duration) ? video.duration : 0;
}

function next(video: HTMLVideoElement, name: "loadedmetadata" | "seeked"): Promise<void> {
  return new Promise((resolve, reject) => {
    video.addEventListener(name, () => resolve(), { once: true });
    video.addEventListener("error", () => reject(new Error("The video can't be played.")), { once: true });
  });
}
