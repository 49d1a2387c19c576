import { createId } from "#common/ids.ts";
import { doorPort, sessionAnswerSchema, type RemoteSessionSignal } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { z } from "zod";
import { sendCloudCommand } from "../cloud/gateway-calls.ts";
import type { FleetCore } from "../fleet-types.ts";
import { askPeer, type PeerAnswer } from "./peer-calls.ts";

/** Tells a device that this one begins or ends to work on it, or refuses to be worked on: at its door, and by the cloud. */
export function dispatchRemoteSessionSignal(
  core: FleetCore, target: FleetDevice, action: RemoteSessionSignal["action"], more: Partial<RemoteSessionSignal> = {},
): Promise<PeerAnswer<z.infer<typeof sessionAnswerSchema>>> {
  const signal = signalOf(core, action, more);
  void sendCloudCommand(core, target.id, `remote_session_${action}`, signal, { hasSession: true });
  return askPeer(core, target, "remote-session", sessionAnswerSchema, { body: signal });
}

export function signalOf(core: FleetCore, action: RemoteSessionSignal["action"], more: Partial<RemoteSessionSignal>): RemoteSessionSignal {
  const { masterAccount, activeDaraVorDevices } = core.getState();
  const own = activeDaraVorDevices.find(({ isThisDevice }) => isThisDevice);
  return {
    action, sessionId: createId("rs"), controllerDeviceId: masterAccount.deviceId, controllerDeviceName: masterAccount.deviceName,
    controllerOs: masterAccount.os || "windows", controllerEndpoint: own && ownEndpoint(own), ...more,
  };
}

/** Where the other one reaches this device. */
function ownEndpoint({ endpoint, ip }: FleetDevice): string | undefined {
  if (!endpoint.includes("127.0.0.1")) return endpoint;
  return ip && ip !== "127.0.0.1" ? `http://${ip}:${doorPort}` : undefined;
}
