import { startCardOfMap } from "./atlas/card-of-node.ts";
import { startCardLockBinding } from "./card-context/card-lock-binding.ts";

/** Keeps the agent to what the owner has picked out on the workbench. Gives back what ends that. */
export function startWorkbench(): () => void {
  const stops = [startCardOfMap(), startCardLockBinding()];
  return () => stops.forEach((stop) => stop());
}
