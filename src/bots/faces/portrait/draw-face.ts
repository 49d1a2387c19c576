/*
 * Has a worker find the face in a portrait and draw its expressions, then packs the pictures as
 * data URLs together with the face's points. One worker serves all requests; it starts when first
 * needed and is ended once nobody has asked for two minutes. Answers are matched to their askers
 * by request number, so several may wait at once.
 */
import { usualPoints } from "#common/bots/usual-points.ts";
import { faceFrames, faceRigVersion, type FaceBundle } from "#common/bots/face-bundle.ts";
import { toDataUrl } from "#platform/data-url.ts";
import type { DrawnFace, FaceAnswer, FaceRequest } from "./face-messages.ts";
import { calibrationOf } from "./face-shape.ts";

const idleMs = 2 * 60_000;

const waiting = new Map<number, { resolve: (face: DrawnFace) => void; reject: (reason: Error) => void }>();
let worker: Worker | undefined;
/**
 * Counted up before use, so real requests start at 1; 0 belongs to the warm-up in
 * prepareToDrawFaces, whose answer finds no asker and is dropped.
 */
let lastRequestId = 0;
let idle: ReturnType<typeof setTimeout> | undefined;

/** Gives a portrait its expressions. `isFound` is false where it shows no face: then eyes and mouth are where they mostly are. */
export async function drawFace(request: Omit<FaceRequest, "requestId"> & { picture: Blob }): Promise<{ face: FaceBundle; isFound: boolean }> {
  const { frames, shape } = await ask(request);
  const pictures = await Promise.all(faceFrames.map(async (name) => [name, await toDataUrl(frames[name])] as const));
  const face = {
    ...(Object.fromEntries(pictures) as Record<(typeof faceFrames)[number], string>),
    calibration: shape ? calibrationOf(shape) : { ...usualPoints, gazeConfidenceLow: true },
    _rigVersion: faceRigVersion,
    ...(shape && { _shape: shape }),
  };
  // Without a shape, the face carries the usual points marked as uncertain, which lets a caller
  // ask the owner to correct them.
  return { face, isFound: shape !== undefined };
}

/** Loads what finds faces, so that the first picture needn't wait for it. */
export function prepareToDrawFaces(): void {
  if (worker) return;
  worker = start();
  worker.postMessage({ requestId: 0, picture: null, isPortrait: false } satisfies FaceRequest);
  endWhenIdle();
}

async function ask(request: Omit<FaceRequest, "requestId"> & { picture: Blob }): Promise<DrawnFace> {
  // Otherwise the timer of an earlier request could end the worker in the middle of this one.
  clearTimeout(idle);
  const requestId = ++lastRequestId;
  const running = (worker ??= start());
  try {
    return await new Promise<DrawnFace>((resolve, reject) => {
      waiting.set(requestId, { resolve, reject });
      running.postMessage({ ...request, requestId } satisfies FaceRequest);
    });
  } finally {
    // Runs after a failure too; an entry left behind would keep the worker from ever being ended
    // as idle.
    waiting.delete(requestId);
    endWhenIdle();
  }
}

function start(): Worker {
  const started = new Worker(new URL("./face.worker.ts", import.meta.url), { type: "module" });
  started.onmessage = ({ data }: MessageEvent<FaceAnswer>) => {
    const asker = waiting.get(data.requestId);
    if (data.ok) asker?.resolve(data.face);
    else asker?.reject(new Error(data.error));
  };
  // An error of the worker itself names no request, so everybody waiting is rejected. The next
  // request starts a new worker.
  started.onerror = ({ message }) => end(message || "What finds faces could not be loaded.");
  return started;
}

/** It holds some hundred megabytes, which nobody needs for long. */
function endWhenIdle(): void {
  clearTimeout(idle);
  // The empty reason reaches nobody, as the timer is set only when no one is waiting, and a new
  // request stops it.
  if (waiting.size === 0) idle = setTimeout(end, idleMs, "");
}

function end(reason: string): void {
  worker?.terminate();
  worker = undefined;
  // The entries aren't removed here: each rejected request removes its own in ask.
  for (const { reject } of waiting.values()) reject(new Error(reason));
}
