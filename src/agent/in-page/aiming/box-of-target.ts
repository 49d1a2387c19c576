import { step } from "../step.ts";

export interface TargetBox {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Null where something else lies over the step's target. */
export function boxOfTarget(): TargetBox | null {
  const { target } = step;
  if (!target?.isConnected) return null;
  const { left, top, right, bottom } = target.getBoundingClientRect();
  const root = target.getRootNode() as Document | ShadowRoot;
  return target.contains(root.elementFromPoint((left + right) / 2, (top + bottom) / 2)) ? { left, top, right, bottom } : null;
}
