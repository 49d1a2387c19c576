import { ChevronLeft, ChevronRight } from "lucide-react";
import { Slider } from "radix-ui";
import { useEffect, useRef } from "react";
import type { StepFrame } from "#common/operations/step-frame-operations.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { Tooltip } from "../../../kit/overlays/Tooltip.tsx";
import { nextStep, previousStep, stepAt, type StepPosition } from "./step-position.ts";

interface StepReviewProps {
  frames: readonly StepFrame[];
  position: StepPosition;
  onMove: (position: StepPosition) => void;
  /** Back to the page itself. */
  onClose: () => void;
}

/** Looks back through what the page was like after each step. It lies over the page, which keeps its size. */
export function StepReview({ frames, position, onMove, onClose }: StepReviewProps) {
  const bar = useRef<HTMLDivElement>(null);
  useEffect(() => bar.current?.querySelector<HTMLElement>("[role=slider]")?.focus(), []);
  const count = frames.length;
  const shown = position === null ? undefined : frames[position];

  return (
    <section aria-label="Steps of the agent" className="pointer-events-none absolute inset-0 flex flex-col justify-end">
      {shown && (
        <div className="pointer-events-auto absolute inset-0 bg-window">
          <img src={shown.address} alt={`The page after: ${shown.summary}`} className="size-full object-contain object-top" />
        </div>
      )}
      <div
        ref={bar}
        role="toolbar"
        tabIndex={-1}
        aria-label="Steps"
        className="pointer-events-auto relative border-t border-line bg-raised px-2 py-1.5"
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          event.preventDefault();
          onClose();
        }}
      >
        <p className="flex gap-3 px-1 pb-1 text-label text-soft">
          <span title={shown?.summary} className="min-w-0 flex-1 truncate">
            {shown ? shown.summary : "The page as it is now"}
          </span>
          {shown && <time className="tabular-nums">{timeOf(shown.timestamp)}</time>}
        </p>
        <div className="flex items-center gap-1">
          <IconButton icon={ChevronLeft} label="Previous Step Frame" size="small" onClick={() => onMove(previousStep(position, count))} />
          <Slider.Root
            min={0}
            max={Math.max(count - 1, 1)}
            value={[position ?? Math.max(count - 1, 1)]}
            onValueChange={([value]) => value !== undefined && onMove(stepAt(value, count))}
            className="relative flex h-control-small min-w-0 flex-1 touch-none items-center select-none"
          >
            <Slider.Track className="relative h-1 w-full overflow-hidden rounded-full bg-press">
              <Slider.Range className="absolute h-full bg-accent" />
            </Slider.Track>
            <Tooltip text="Drag to scrub through disk-backed 640px browser step frames">
              <Slider.Thumb
                aria-label="Step"
                aria-valuetext={shown?.summary ?? "Live"}
                className="touch-target block size-3.5 rounded-full border-2 border-raised bg-accent"
              />
            </Tooltip>
          </Slider.Root>
          <IconButton icon={ChevronRight} label="Next Step Frame" size="small" onClick={() => onMove(nextStep(position, count))} />
          <Tooltip text="Jump back to live browser view">
            <Button
              size="small"
              data-tone="done"
              className={position === null ? "border-tone/30 bg-tone/12 text-tone tabular-nums" : "tabular-nums"}
              onClick={onClose}
            >
              {position === null ? `Live (${count})` : `${position + 1}/${count}`}
            </Button>
          </Tooltip>
        </div>
      </div>
    </section>
  );
}

function timeOf(timestamp: number): string {
  return new Date(timestamp).toLocaleTimeString([], { hour: "numeric", minute: "2-digit", second: "2-digit" });
}
