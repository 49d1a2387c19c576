/*
 * Draws the grip above the text field and turns drags into a height that the store in
 * composer-height.ts keeps. At the start of a drag `begin` fixes the height to count from and
 * hands back a function that sets a new one for each distance. Reset writes null, and the handle
 * then reports the empty height.
 */
import { usePaneResize } from "../../kit/hooks/use-pane-resize.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { composerHeight, emptyHeight, highestComposer, resetComposerHeight, setComposerHeight } from "./composer-height.ts";
import { composerFieldId } from "./focus-composer.ts";

/** The upper edge of the composer. Dragging it up gives the text field more room, a double click takes it back. */
export function ComposerResizeHandle() {
  const height = useServiceState(composerHeight);

  function begin() {
    // A height set before comes first. With null the field is measured as it has grown with its
    // text, so the drag goes on from there; 52 serves when there is no field.
    const start = composerHeight.getState() ?? document.getElementById(composerFieldId)?.offsetHeight ?? emptyHeight;
    // Upwards the distance is negative, hence the minus: from 100, a distance of -40 gives 140.
    // The setter rounds and keeps to the limits.
    return (distance: number) => setComposerHeight(start - distance);
  }

  return (
    <div
      {...usePaneResize("y", begin, resetComposerHeight)}
      aria-label="Height of the text field"
      aria-valuenow={height ?? emptyHeight}
      aria-valuemin={48}
      aria-valuemax={highestComposer()}
      onDoubleClick={resetComposerHeight}
      className="group/handle absolute inset-x-4 -top-1 z-1 flex h-2 cursor-row-resize touch-none items-center justify-center outline-none pointer-coarse:-top-4 pointer-coarse:h-6 pointer-coarse:items-end pointer-coarse:pb-1.5"
    >
      <span className="h-1 w-9 rounded-full bg-line-strong opacity-0 transition-opacity pointer-coarse:opacity-100 group-hover/handle:opacity-100 group-focus-visible/handle:bg-accent group-focus-visible/handle:opacity-100 group-active/handle:bg-accent group-active/handle:opacity-100" />
    </div>
  );
}
