/*
 * Shows a picture and lets strokes be drawn over it, with each point kept as a share of the
 * picture's width and height, so the lines fit at whatever size it is shown. A stroke grows in
 * local state from pointer down until the capture is lost, and then goes to the parent, which owns
 * the finished lines and passes them back as a prop. The undo button hands the parent the list
 * without its last line.
 */
import { Undo2 } from "lucide-react";
import { useState, type PointerEvent } from "react";
import { createId } from "#common/ids.ts";
import { mostMarkupPoints, type IdeaCard } from "#common/operations/idea-operations.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";

type Markup = IdeaCard["goldMarkup"];

interface GoldMarkupProps {
  imageDataUrl: string;
  label: string;
  markup: Markup;
  /** Without it, the picture is only looked at. */
  onChange?: (markup: Markup) => void;
}

/** A picture on which the owner draws what he means. */
export function GoldMarkup({ imageDataUrl, label, markup, onChange }: GoldMarkupProps) {
  // Null while nothing is being drawn, which is also why pointer moves without a stroke do
  // nothing.
  const [line, setLine] = useState<Markup[number]["points"] | null>(null);

  function pointOf(event: PointerEvent<SVGSVGElement>) {
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
    // A captured stroke can leave the picture, so it is held at the edge: 420 pixels into a
    // picture 400 wide gives 1.05, kept as 1.
    const share = (distance: number, whole: number) => Math.min(1, Math.max(0, distance / whole));
    return { x: share(event.clientX - left, width), y: share(event.clientY - top, height) };
  }

  function begin(event: PointerEvent<SVGSVGElement>) {
    if (!onChange || event.button !== 0) return;
    // Moves and the release keep coming here even from outside the picture, and losing the capture
    // is what calls end.
    event.currentTarget.setPointerCapture(event.pointerId);
    setLine([pointOf(event)]);
  }

  function end() {
    // A mere click has one point and leaves no line.
    if (line && line.length > 1) onChange?.([...markup, { id: createId("line"), points: line }]);
    setLine(null);
  }

  return (
    <div className="relative overflow-hidden rounded-control border border-line">
      <img src={imageDataUrl} alt={label} className="block w-full" />
      <svg
        aria-hidden
        viewBox="0 0 1 1"
        preserveAspectRatio="none"
        onPointerDown={begin}
        onPointerMove={(event) => line && line.length < mostMarkupPoints && setLine([...line, pointOf(event)])}
        onLostPointerCapture={end}
        className={`absolute inset-0 size-full touch-none ${onChange ? "cursor-crosshair" : "pointer-events-none"}`}
      >
        {[...markup, ...(line ? [{ id: "", points: line }] : [])].map(({ id, points }) => (
          <polyline
            key={id}
            points={points.map(({ x, y }) => `${x},${y}`).join(" ")}
            vectorEffect="non-scaling-stroke"
            className="fill-none stroke-accent stroke-3 [stroke-linecap:round] [stroke-linejoin:round]"
          />
        ))}
      </svg>
      {onChange && markup.length > 0 && (
        <IconButton icon={Undo2} size="small" label="Take back the last line" onClick={() => onChange(markup.slice(0, -1))} className="absolute right-2 bottom-2 bg-raised" />
      )}
    </div>
  );
}
