/*
 * Draws the bar for going through the pictures of the agent's steps, and over the page the picture
 * that is chosen. It holds no position of its own: buttons and slider work out the next position
 * with the step-position functions and hand it to onMove, and the new position comes back through
 * the props. A null position means the live page, for which no picture is drawn.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { useLayoutEffect, useRef } from "react";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { isToday } from "../../../kit/dates.ts";
import { Tooltip } from "../../../kit/overlays/Tooltip.tsx";
import { nextStep, previousStep, stepAt } from "./step-position.ts";
import type { StepReviewState } from "./use-step-review.ts";

/** Looks back through what the page was like after each step. It lies over the page, which keeps its size. */
export function StepReview({ frames, position, onMove, onClose }: StepReviewState) {
  const slider = useRef<HTMLInputElement>(null);
  // The slider takes the focus on opening, so that the arrow keys move through the steps at once
  // and Escape reaches the toolbar. The element that had the focus is remembered first, because it
  // gets it back on closing.
  useLayoutEffect(() => {
    const before = document.activeElement;
    slider.current?.focus();
    return () => {
      if (before instanceof HTMLElement) before.focus();
    };
  }, []);
  // The slider runs from 0 to count - 1, and its right end means the live page. With three
  // pictures, dragging to 2 gives null; the newest picture, at position 2, is reached with the
  // Previous button from the live page. In both cases the thumb stands at the right end.
  const count = frames.length;
  // Position 0 is a real picture, so the test is for null and not for a falsy value.
  const shown = position === null ? undefined : frames[position];

  // The section covers the whole page but lets the pointer through; only the picture and the bar
  // take it back. While the live page is shown, it can still be used above the bar.
  return (
    <section aria-label={`Steps of ${BrandConfig.assistantName}`} className="pointer-events-none absolute inset-0 flex flex-col justify-end">
      {shown && (
        <div className="pointer-events-auto absolute inset-0 bg-window">
          <img src={shown.address} alt={`The page after: ${shown.summary}`} className="size-full object-contain object-top" />
        </div>
      )}
      <div
        role="toolbar"
        tabIndex={-1}
        aria-label="Steps"
        className="pointer-events-auto relative border-t border-line bg-raised px-2 py-1.5"
        onKeyDown={(event) => {
          // Key presses bubble up from the slider and the buttons, so one handler serves the whole
          // bar. Other keys pass untouched, as the slider needs its arrows.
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
          <Tooltip text="Drag to scrub through disk-backed 640px browser step frames">
            <input
              ref={slider}
              type="range"
              aria-label="Step"
              aria-valuetext={shown?.summary ?? "Live"}
              min={0}
              max={count - 1}
              value={position ?? count - 1}
              onChange={(event) => onMove(stepAt(event.currentTarget.valueAsNumber, count))}
              className="h-control-small min-w-0 flex-1 rounded-control accent-accent"
            />
          </Tooltip>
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

/** A chat may be weeks old. */
function timeOf(timestamp: number): string {
  // The date is added only for a day other than today; the time is there in both cases.
  return new Date(timestamp).toLocaleString([], { ...(!isToday(timestamp) && { dateStyle: "medium" }), timeStyle: "medium" });
}
