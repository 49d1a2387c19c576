import type { BridgeMessage, BridgeProgram, SyncedProjectInfo } from "#common/operations/bridge-operations.ts";

/** What the agent knows of outside coding programs. */
export interface BridgeFields {
  /** The project that is open in a coding program. */
  projectInfo: SyncedProjectInfo | null;
  /** Newest first. */
  bridgeMessages: readonly BridgeMessage[];
  bridgePrograms: readonly BridgeProgram[];
  /** Where programs of this computer reach the studio. */
  bridgeLocalUrl: string;
  bridgeFilePath: string;
  tunnelUrl: string;
  /** The bridge of another studio, "" for none. */
  remoteBridgeUrl: string;
  /** The app under development can be reached from everywhere. */
  appTunnelActive: boolean;
  appTunnelUrl: string;
  /** The server that it leads to. */
  appTunnelTarget: string;
  zerudoravozFixHandler: ((message: BridgeMessage) => void) | null;
}

export function createBridgeFields(): BridgeFields {
  return {
    projectInfo: null, bridgeMessages: [], bridgePrograms: [], bridgeLocalUrl: "", bridgeFilePath: "", tunnelUrl: "", remoteBridgeUrl: "",
    appTunnelActive: false, appTunnelUrl: "", appTunnelTarget: "", zerudoravozFixHandler: null,
  };
}
