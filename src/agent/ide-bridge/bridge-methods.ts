// Not built yet.
import type { DockedBrowserAgent } from "../browser/core/contract.ts";
import type { BridgeMessage } from "#common/operations/bridge-operations.ts";

export interface BridgeState {
  /** Newest first. */
  bridgeMessages: readonly BridgeMessage[];
  /** The project that is open in the coding program. */
  projectInfo: { masterPlanExcerpt?: string } | null;
}

/** No coding program is connected so far. */
export function getBridgeState(_agent: DockedBrowserAgent): BridgeState {
  return { bridgeMessages: [], projectInfo: null };
}

/** The handler gets every message that asks the studio for something. Gives back what ends that. */
export function onZerudoravozFixReady(_agent: DockedBrowserAgent, _handler: (message: BridgeMessage) => void): () => void {
  return () => {};
}
