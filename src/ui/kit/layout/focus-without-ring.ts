import type { MouseEvent, PointerEvent } from "react";

/** For tabs: they take the focus by script, which draws the ring for an owner who clicks after typing elsewhere. */
export function focusWithoutRing({ button, currentTarget }: PointerEvent<HTMLElement>): void {
  if (button === 0) currentTarget.focus({ focusVisible: false });
}

/** For the list around them, which else waits for the focus that it has already, and holds on to the next Tab that comes by. */
export function focusHasMoved(event: MouseEvent): void {
  event.preventDefault();
}
