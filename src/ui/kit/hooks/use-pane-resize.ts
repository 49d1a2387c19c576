import { useEffect, type KeyboardEvent, type PointerEvent } from "react";

type Axis = "x" | "y";

const keySteps: Record<Axis, Partial<Record<string, number>>> = {
  x: { ArrowLeft: -16, ArrowRight: 16 },
  y: { ArrowUp: -16, ArrowDown: 16 },
};

/**
 * Dragging a strip between two panes, by pointer or arrow keys. `begin` notes the size it starts from
 * and gives back what gets the distance travelled since, in pixels to the right or down. Enter calls
 * `onToggle`. Most panes want `PaneStrip`; an element of your own also says its `aria-label` and
 * `aria-valuenow`.
 */
export function usePaneResize(axis: Axis, begin: () => (distance: number) => void, onToggle?: () => void) {
  // The strip may vanish in the middle of a drag, and then never hears its end.
  useEffect(() => endResizing, []);

  function onPointerDown(event: PointerEvent<HTMLElement>) {
    if (event.button !== 0) return;
    event.preventDefault();
    const strip = event.currentTarget;
    const position = axis === "x" ? "clientX" : "clientY";
    const start = event[position];
    const resize = begin();
    const move = (next: globalThis.PointerEvent) => resize(next[position] - start);

    strip.setPointerCapture(event.pointerId);
    strip.focus({ preventScroll: true });
    document.documentElement.dataset.resizing = axis;
    strip.addEventListener("pointermove", move);
    strip.addEventListener(
      "lostpointercapture",
      () => {
        strip.removeEventListener("pointermove", move);
        endResizing();
      },
      { once: true },
    );
  }

  function onKeyDown(event: KeyboardEvent) {
    if (event.key === "Enter") onToggle?.();
    const step = keySteps[axis][event.key];
    if (step === undefined) return;
    event.preventDefault();
    begin()(step);
  }

  return {
    role: "separator",
    tabIndex: 0,
    "aria-orientation": axis === "x" ? "vertical" : "horizontal",
    onPointerDown,
    onKeyDown,
  } as const;
}

function endResizing() {
  delete document.documentElement.dataset.resizing;
}
