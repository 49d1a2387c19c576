import type { KeyboardEvent, PointerEvent } from "react";

const keySteps: Partial<Record<string, [x: number, y: number]>> = {
  ArrowLeft: [-16, 0], ArrowRight: [16, 0], ArrowUp: [0, -16], ArrowDown: [0, 16],
};

/** Moves something by pointer or arrow keys. `begin` notes where it starts, and gives back what gets the way since then, in pixels. */
export function dragHandlers(begin: () => (x: number, y: number) => void) {
  return {
    onPointerDown({ button, currentTarget: handle, pointerId, clientX, clientY }: PointerEvent<HTMLElement>) {
      if (button !== 0) return;
      const move = begin();
      const follow = (next: globalThis.PointerEvent) => move(next.clientX - clientX, next.clientY - clientY);
      handle.setPointerCapture(pointerId);
      handle.addEventListener("pointermove", follow);
      handle.addEventListener("lostpointercapture", () => handle.removeEventListener("pointermove", follow), { once: true });
    },

    onKeyDown(event: KeyboardEvent<HTMLElement>) {
      const step = keySteps[event.key];
      if (!step) return;
      event.preventDefault();
      begin()(...step);
    },
  };
}
