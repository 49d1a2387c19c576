import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { doorPort, type RemoteSessionSignal } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { sendCloudCommand } from "../cloud/gateway-calls.ts";
import type { FleetCore } from "../fleet-types.ts";
import { askPeer } from "./peer-calls.ts";

const text = z.string().optional().catch(undefined);
const answerSchema = z.object({ activeBotId: text, activeBotName: text, activeBotIcon: text });

/** Tells a device that this one begins or ends to work on it, or refuses to be worked on: at its door, and by the cloud. */
export async function sendSessionSignal(
  core: FleetCore, target: FleetDevice, action: RemoteSessionSignal["action"], more: Partial<RemoteSessionSignal> = {},
): Promise<void> {
  const { masterAccount, activeDaraVorDevices } = core.getState();
  const own = activeDaraVorDevices.find(({ isThisDevice }) => isThisDevice);
  const signal: RemoteSessionSignal = {
    action, sessionId: `rs_${Date.now()}`, controllerDeviceId: masterAccount.deviceId, controllerDeviceName: masterAccount.deviceName,
    controllerOs: masterAccount.os || "windows", controllerEndpoint: own && ownEndpoint(own), ...more,
  };
  const answer = await askPeer(core, target, "remote-session", answerSchema, signal);
  if (action === "start" && answer?.activeBotId) takeBotOf(core, { ...answer, activeBotId: answer.activeBotId });
  await sendCloudCommand(core, target.id, `remote_session_${action}`, signal, { hasSession: true });
}

/** Where the other one reaches this device. */
function ownEndpoint({ endpoint, ip }: FleetDevice): string | undefined {
  if (!endpoint.includes("127.0.0.1")) return endpoint;
  return ip && ip !== "127.0.0.1" ? `http://${ip}:${doorPort}` : undefined;
}

function takeBotOf(core: FleetCore, { activeBotId, activeBotName, activeBotIcon }: z.infer<typeof answerSchema> & { activeBotId: string }): void {
  const { remoteControlTarget: target, remoteViewMode } = core.getState();
  if (!target) return;
  if (remoteViewMode === "remote") void botManager.selectBot(activeBotId, undefined, true).catch(() => {});
  core.update({
    remoteControlTarget: { ...target, activeBotId, activeBotName: activeBotName ?? target.activeBotName, activeBotIcon: activeBotIcon ?? target.activeBotIcon },
  });
}
