/*
 * Makes the pictures of a face's expressions from one photo, away from the page's own thread.
 * Requests are worked off one after another: the face is looked for in a smaller copy, a square
 * around it is cut out, its points become shares of that square, and one JPEG is drawn for each
 * frame. The models are fetched through a replaced `fetch`, which has to be in place before the
 * finder loads anything. Results and failures go back under the request's id.
 */
import { Human } from "@vladmandic/human";
import { faceFrames } from "#common/bots/face-bundle.ts";
import { usualPoints } from "#common/bots/usual-points.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { drawExpression } from "./draw-expression.ts";
import type { DrawnFace, FaceAnswer, FaceRequest } from "./face-messages.ts";
import { shapeFromNet, usualShape, type FaceShape, type Point } from "./face-shape.ts";

/**
 * Longest side, in pixels, of the copy in which the face is looked for.
 */
const sideWhileLooking = 1024;
const side = { least: 320, most: 640 };
/** Of the height from forehead to chin, so that hair and neck are in the portrait. */
const portraitSize = 1.9;
const leastSure = 0.5;

/**
 * The build resolves this pattern, and `?url` gives the address of each model file instead of its
 * content.
 */
const models = import.meta.glob<string>("../../../../node_modules/@vladmandic/human/models/{blazeface,facemesh}.{json,bin}", {
  query: "?url", import: "default", eager: true,
});
const addresses = new Map(Object.entries(models).map(([path, address]) => [path.slice(path.lastIndexOf("/") + 1), address]));

// The package asks for its models by their names, and the build gives them others.
const fetchAsNamed = self.fetch.bind(self);
// Only the part after the last slash counts, such as `blazeface.json`. What isn't among the models
// is fetched as it was asked for.
self.fetch = (wanted, options) => {
  const name = String(wanted).slice(String(wanted).lastIndexOf("/") + 1);
  return fetchAsNamed(addresses.get(name) ?? wanted, options);
};

/**
 * Only the detector and the mesh are on, as no other result is read here. With a cache sensitivity
 * of 0, a new picture doesn't get the result of the one before.
 */
const finder = new Human({
  backend: "cpu",
  modelBasePath: `${self.location.origin}/`,
  debug: false,
  cacheSensitivity: 0,
  filter: { enabled: false },
  gesture: { enabled: false },
  body: { enabled: false },
  hand: { enabled: false },
  object: { enabled: false },
  segmentation: { enabled: false },
  face: {
    enabled: true, detector: { rotation: true, maxDetected: 1 }, mesh: { enabled: true }, iris: { enabled: false },
    description: { enabled: false }, emotion: { enabled: false }, antispoof: { enabled: false }, liveness: { enabled: false },
  },
});

/** The finder mixes up two pictures that it gets at once. */
let turn = Promise.resolve();

self.addEventListener("message", ({ data }: MessageEvent<FaceRequest>) => {
  // `answer` catches what goes wrong with a picture, so the chain goes on with the next request.
  turn = turn.then(() => answer(data));
});

async function answer({ requestId, picture, isPortrait, shape }: FaceRequest): Promise<void> {
  try {
    // Getting ready is answered only where it fails. Success sends no message.
    if (!picture) return void (await settled(finder.load()));
    const bitmap = await createImageBitmap(picture);
    // A shape that came with the request is used as it is, so its shares must already fit the cut.
    const points = shape ? null : await findPoints(bitmap);
    const cut = isPortrait ? { x: 0, y: 0, width: bitmap.width, height: bitmap.height } : portraitIn(bitmap, points);
    // From pixels of the picture to shares of the cut: x = 500 in a cut that starts at 200 and is
    // 600 wide becomes 0.5.
    const found = shape ?? (points && shapeFromNet(points.map(([x, y]) => [(x - cut.x) / cut.width, (y - cut.y) / cut.height])));
    // Without a face, the frames are drawn with usual points, but the answer leaves the shape out,
    // so the receiver can tell.
    const frames = await drawFrames(cutOut(bitmap, cut), found ?? usualShape(usualPoints));
    self.postMessage({ requestId, ok: true, face: { frames, shape: found ?? undefined } } satisfies FaceAnswer);
  } catch (error) {
    self.postMessage({ requestId, ok: false, error: reasonOf(error) } satisfies FaceAnswer);
  }
}

/** Where the finder fails, its own promise stays open for good. */
async function settled<Found>(work: Promise<Found>): Promise<Found> {
  const watch = new AbortController();
  // Any unhandled rejection in the worker during the wait counts as the failure of this work,
  // which is one more reason to do one request at a time.
  const failure = new Promise<never>((_, reject) => {
    self.addEventListener("unhandledrejection", (event) => {
      event.preventDefault();
      reject(event.reason as Error);
    }, { signal: watch.signal });
  });
  try {
    return await Promise.race([work, failure]);
  } finally {
    // Takes the listener away on success as on failure, or later rejections would still be
    // swallowed.
    watch.abort();
  }
}

/**
 * In pixels of the whole picture.
 */
interface Cut {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A square around the face, or where it mostly is. */
function portraitIn({ width, height }: ImageBitmap, points: readonly Point[] | null): Cut {
  const shorter = Math.min(width, height);
  // A third of the spare height stays above: 900 by 1500 pixels give a square of 900 that starts
  // at y = 200.
  if (!points) return { x: (width - shorter) / 2, y: (height - shorter) / 3, width: shorter, height: shorter };
  const ends = (axis: 0 | 1) => [Math.min(...points.map((point) => point[axis])), Math.max(...points.map((point) => point[axis]))] as const;
  const [[left, right], [top, bottom]] = [ends(0), ends(1)];
  const faceHeight = bottom - top;
  // A face 400 pixels high asks for a square of 760. It can't exceed the shorter side, so the
  // limits for x and y below don't go under 0.
  const size = Math.min(faceHeight * portraitSize, shorter);
  const x = Math.min(width - size, Math.max(0, (left + right - size) / 2));
  // Moved up by 8% of the face's height, 32 pixels for 400, which leaves more room above the face
  // than below.
  const y = Math.min(height - size, Math.max(0, (top + bottom - size) / 2 - faceHeight * 0.08));
  return { x, y, width: size, height: size };
}

/** In pixels of the picture. */
async function findPoints(picture: ImageBitmap): Promise<Point[] | null> {
  // Small pictures aren't enlarged. One of 4096 by 3072 gets 0.25 and is searched at 1024 by 768.
  // The points found are divided by the same scale afterwards.
  const scale = Math.min(1, sideWhileLooking / Math.max(picture.width, picture.height));
  const small = new OffscreenCanvas(Math.round(picture.width * scale), Math.round(picture.height * scale));
  small.getContext("2d")?.drawImage(picture, 0, 0, small.width, small.height);
  const { face: [found], error } = await settled(finder.detect(small));
  // The finder can also hand back its error as a value. Thrown, it reaches the answer as a failure
  // and isn't taken for a picture without a face.
  if (error) throw new Error(error);
  if (!found || found.mesh.length < 468 || found.score < leastSure) return null;
  return found.mesh.map(([x, y]) => [x / scale, y / scale]);
}

function cutOut(picture: ImageBitmap, { x, y, width, height }: Cut): OffscreenCanvas {
  // A cut 200 pixels wide is enlarged to 320, and one of 1000 is reduced to 640.
  const size = Math.round(Math.min(side.most, Math.max(side.least, width)));
  const canvas = new OffscreenCanvas(size, size);
  const pen = canvas.getContext("2d", { willReadFrequently: true });
  if (!pen) throw new Error("Nothing can be drawn here.");
  pen.imageSmoothingQuality = "high";
  // What is transparent would turn black.
  pen.fillStyle = "#09090B";
  pen.fillRect(0, 0, size, size);
  pen.drawImage(picture, x, y, width, height, 0, 0, size, size);
  return canvas;
}

async function drawFrames(portrait: OffscreenCanvas, shape: FaceShape): Promise<DrawnFace["frames"]> {
  const { width, height } = portrait;
  const pen = portrait.getContext("2d");
  if (!pen) throw new Error("Nothing can be drawn here.");
  // Read once, before the canvas is drawn over. Each expression starts from these pixels and not
  // from the frame before it.
  const neutral = pen.getImageData(0, 0, width, height);
  const frames: Partial<DrawnFace["frames"]> = {};
  for (const frame of faceFrames) {
    pen.putImageData(new ImageData(drawExpression(neutral, shape, frame), width, height), 0, 0);
    frames[frame] = await portrait.convertToBlob({ type: "image/jpeg", quality: 0.88 });
  }
  return frames as DrawnFace["frames"];
}
