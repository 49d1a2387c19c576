import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { FleetCore } from "../fleet-types.ts";

const text = z.string().optional().catch(undefined);

export const fleetCommandSchema = z.object({
  id: z.string().min(1),
  commandType: z.string(),
  payload: z.record(z.string(), z.unknown()).catch({}),
  fromDeviceId: text,
  fromDeviceName: text,
});
/** What another device has left for this one at the gateway. */
export type FleetCommand = z.infer<typeof fleetCommandSchema>;

/** Two heartbeats can bring the same one. */
const handled = new Set<string>();

export async function handleIncomingCloudCommand(core: FleetCore, command: FleetCommand): Promise<void> {
  const { id, commandType, payload, fromDeviceId, fromDeviceName } = command;
  if (handled.has(id)) return;
  handled.add(id);
  const { manager } = core;
  const textOf = (name: string) => (typeof payload[name] === "string" ? payload[name] : undefined);
  const { deviceName, activeBotId, activeBotName, activeBotIcon } = core.getState().masterAccount;

  if (commandType === "remote_session_start") {
    manager.applyIncomingRemoteSessionStart({
      sessionId: textOf("sessionId") ?? id,
      controllerDeviceId: fromDeviceId ?? textOf("controllerDeviceId") ?? "remote_controller",
      controllerDeviceName: fromDeviceName ?? textOf("controllerDeviceName") ?? "Remote Vyra Bot",
      controllerOs: textOf("controllerOs") ?? "windows", controllerEndpoint: textOf("controllerEndpoint"), startedAt: Date.now(),
    });
    await manager.reportCloudCommandReply(id, { accepted: true, activeBotId, activeBotName, activeBotIcon });
  }
  if (commandType === "remote_session_end") {
    const [sessionId, controllerDeviceId] = [textOf("sessionId"), fromDeviceId ?? textOf("controllerDeviceId")];
    manager.applyIncomingRemoteSessionEnd(fromDeviceName ?? "Remote Device", sessionId && controllerDeviceId ? { sessionId, controllerDeviceId } : undefined);
    await manager.reportCloudCommandReply(id, { ended: true });
  }
  if (commandType === "remote_session_reject") {
    manager.applyRemoteSessionRejectedByTarget(
      fromDeviceId ?? textOf("rejectedByDeviceId") ?? "target_device", fromDeviceName ?? textOf("rejectedByDeviceName") ?? "Remote Device",
    );
    await manager.reportCloudCommandReply(id, { acknowledged: true });
  }
  const botId = textOf("botId");
  if (commandType === "activate_bot" && botId) {
    await botManager.selectBot(botId, undefined, true);
    const botName = textOf("botName") ?? botId;
    await manager.reportCloudCommandReply(id, { activeBotId: botId, activeBotName: botName, message: `Activated ${botName} on ${deviceName}.` });
  }
  const prompt = textOf("prompt");
  if (commandType === "execute_prompt" && prompt) {
    sendWindowEvent("daravor-remote-fleet-prompt", { cloudCommandId: id, prompt, ...(botId && { botId }), fromDevice: fromDeviceName ?? "Remote Vyra Bot" });
  }
}
