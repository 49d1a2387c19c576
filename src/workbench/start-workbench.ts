import { startCardLockBinding } from "./card-context/card-lock-binding.ts";

/** Keeps the agent to what the owner has picked out on the workbench. Gives back what ends that. */
export function startWorkbench(): () => void {
  return startCardLockBinding();
}
