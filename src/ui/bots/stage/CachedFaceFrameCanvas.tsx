import { useLayoutEffect, useRef, useState, type ReactNode } from "react";
import { faceFrameImageCache, loadFaceImage } from "./face-images.ts";

interface CachedFaceFrameCanvasProps {
  src: string;
  sizePx: number;
  styleTransform?: string | undefined;
  /** Stands in for a picture that can't be had. */
  fallback?: ReactNode;
}

/** One picture of a face. It keeps the last one until the next is there, so that a face never flickers. */
export function CachedFaceFrameCanvas({ src, sizePx, styleTransform, fallback }: CachedFaceFrameCanvasProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const isDrawn = useRef(false);
  const [isMissing, setMissing] = useState(false);

  useLayoutEffect(() => {
    let isWanted = true;
    const show = (image: HTMLImageElement | null) => {
      if (!isWanted || !canvas.current) return;
      if (image) draw(canvas.current, image, sideOf(sizePx));
      isDrawn.current ||= image !== null;
      setMissing(!isDrawn.current);
    };
    const known = faceFrameImageCache.get(src);
    if (known) show(known);
    else void loadFaceImage(src).then(show);
    return () => void (isWanted = false);
  }, [src, sizePx]);

  return (
    <>
      {isMissing && fallback}
      <canvas ref={canvas} aria-hidden className="pointer-events-none absolute inset-0 size-full select-none" style={{ transform: styleTransform }} />
    </>
  );
}

/** Sharp on fine screens, and never larger than the pictures. */
function sideOf(sizePx: number): number {
  return Math.min(512, Math.max(96, Math.round(sizePx * Math.min(devicePixelRatio || 1, 2))));
}

function draw(canvas: HTMLCanvasElement, image: HTMLImageElement, side: number): void {
  if (canvas.width !== side) canvas.width = side;
  if (canvas.height !== side) canvas.height = side;
  const context = canvas.getContext("2d");
  if (!context) return;
  context.imageSmoothingQuality = "high";
  context.clearRect(0, 0, side, side);
  context.drawImage(image, 0, 0, side, side);
}
