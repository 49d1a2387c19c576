/*
 * A round button that reports where on a picture it has been moved to, in shares of the width and
 * height. It doesn't move itself: the parent has to give back the new x and y. During a drag each
 * move is reported without commit and the release with it, while a key press commits at once.
 */
import { useRef, type KeyboardEvent, type PointerEvent } from "react";
import { Tooltip } from "../../kit/overlays/Tooltip.tsx";

interface LandmarkHandleProps {
  label: string;
  x: number;
  y: number;
  /** The last move of a drag is the one that counts. */
  onMove: (x: number, y: number, commit: boolean) => void;
}

const step = 0.01;
/**
 * Shares grow downwards, so the up arrow takes away from y. One press moves the point by a
 * hundredth of the picture.
 */
const steps: Record<string, [x: number, y: number]> = { ArrowLeft: [-step, 0], ArrowRight: [step, 0], ArrowUp: [0, -step], ArrowDown: [0, step] };

/** A point on a picture that is dragged, or moved with the arrow keys, to where it belongs. */
export function LandmarkHandle({ label, x, y, onMove }: LandmarkHandleProps) {
  const isDragged = useRef(false);

  function drag(event: PointerEvent<HTMLButtonElement>, commit: boolean): void {
    // The offset parent is the box that the percentages of left and top refer to, so measuring
    // against it gives shares that fit. With its left edge at 100 and a width of 320, a pointer at
    // 260 gives 0.5.
    const picture = event.currentTarget.offsetParent?.getBoundingClientRect();
    // A pointer that merely passes over the handle moves nothing.
    if (!picture || !isDragged.current) return;
    isDragged.current = !commit;
    onMove((event.clientX - picture.left) / picture.width, (event.clientY - picture.top) / picture.height, commit);
  }

  function moveByKey(event: KeyboardEvent): void {
    const [right, down] = steps[event.key] ?? [];
    if (right === undefined || down === undefined) return;
    // Else the arrow keys would scroll as well. Other keys have returned before and keep their
    // meaning.
    event.preventDefault();
    onMove(x + right, y + down, true);
  }

  return (
    <Tooltip text={label}>
      <button
        type="button"
        aria-label={`${label}: drag it, or move it with the arrow keys`}
        style={{ left: `${x * 100}%`, top: `${y * 100}%` }}
        onPointerDown={(event) => {
          // The button goes on getting the pointer's events when a quick drag leaves it behind.
          event.currentTarget.setPointerCapture(event.pointerId);
          isDragged.current = true;
        }}
        onPointerMove={(event) => drag(event, false)}
        onPointerUp={(event) => drag(event, true)}
        onPointerCancel={() => void (isDragged.current = false)}
        onKeyDown={moveByKey}
        className="absolute size-5 -translate-1/2 cursor-move touch-none rounded-full border-2 border-accent bg-accent/20 shadow-menu"
      />
    </Tooltip>
  );
}
