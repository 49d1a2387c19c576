import type { PointerEvent } from "react";

/** For tabs: they take the focus by script, which draws the ring for an owner who clicks after typing elsewhere. */
export function focusWithoutRing({ button, currentTarget }: PointerEvent<HTMLElement>): void {
  if (button === 0) currentTarget.focus({ focusVisible: false });
}
