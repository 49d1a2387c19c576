// Not built yet.

interface RemoteControlTarget {
  deviceName?: string;
  name?: string;
  activeBotId?: string;
}

export interface FleetState {
  /** "local": this device shows itself. */
  remoteViewMode: string;
  remoteControlTarget: RemoteControlTarget | null;
}

/** This device is alone so far. */
export const deviceFleetManager = {
  getState: (): FleetState => ({ remoteViewMode: "local", remoteControlTarget: null }),
  executePromptOnRemoteTarget(_prompt: string, _botId: string): Promise<{ reply: string }> {
    return Promise.reject(new Error("No other device is connected."));
  },
  /** Tells the device that asked what came of it. */
  async reportCloudCommandReply(_commandId: string, _result: Readonly<Record<string, unknown>>): Promise<void> {},
};
