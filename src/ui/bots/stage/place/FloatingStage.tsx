/*
 * Renders the stage as a fixed square with a move handle above it and a resize handle in its
 * corner. The position comes from `floatingPlace`, which follows the panes until the first move
 * and the owner's choice from then on. Both handles write to `stagePlace`, whose change renders
 * the stage again at its new place or size.
 */
import { GripHorizontal, MoveDiagonal2 } from "lucide-react";
import { Suspense } from "react";
import { usePanes } from "../../../frame/use-panes.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../../kit/hooks/use-viewport.ts";
import { dragHandlers } from "./drag-handlers.ts";
import { LaterBotStage } from "./later-bot-stage.ts";
import { floatingPlace, stagePlace } from "./stage-place.ts";

/** The stage over the window: the owner puts it where he likes. */
export function FloatingStage() {
  const stage = useServiceState(stagePlace);
  const { place, floating } = stage;
  const panes = usePanes();
  const isPhone = useViewport() === "phone";
  if (place !== "window" || isPhone) return null;
  const { x, y } = floatingPlace(stage, panes);
  // The distances count from the start of the drag, and the inner function keeps the `x` and `y`
  // of that moment. Renders during the drag therefore do not add the distance twice.
  const move = dragHandlers(() => (right, down) => stagePlace.moveTo(x + right, y + down));
  // One number serves as width and height, so the larger distance decides: 30 right and 10 down
  // add 30.
  const resize = dragHandlers(() => (right, down) => stagePlace.resize("floating", floating + Math.max(right, down)));
  return (
    <section
      aria-label="Stage"
      className="fixed z-dock overflow-hidden rounded-dialog border border-line-strong bg-window shadow-menu"
      // The window may have become smaller since.
      style={{ width: floating, left: `min(${x}px, 100vw - ${floating + 8}px)`, top: `min(${y}px, 100vh - ${floating + 40}px)` }}
    >
      <button {...move} type="button" aria-label="Move the stage" className="grid w-full cursor-move touch-none place-items-center text-soft -outline-offset-2 hover:text-strong">
        <GripHorizontal aria-hidden />
      </button>
      <Suspense fallback={<div style={{ height: floating }} />}>
        <LaterBotStage stageId="oriwen_sidebar_nebula" heightPx={floating} />
      </Suspense>
      <button
        {...resize}
        type="button"
        aria-label="Size of the stage"
        className="absolute right-0 bottom-0 cursor-nwse-resize touch-none p-1 text-soft -outline-offset-2 hover:text-strong"
      >
        <MoveDiagonal2 aria-hidden className="size-3.5" />
      </button>
    </section>
  );
}
