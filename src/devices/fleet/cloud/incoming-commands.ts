/*
 * Carries out what the owner's other devices have left at the gateway for this one. Each command
 * is first checked against a stored list of ids, then looked up by its type in two tables: the
 * prompt commands from prompts-by-cloud.ts and the device commands below. Most of the work goes to
 * the fleet manager, and a device command that was carried out is answered by a reply under its
 * own id.
 */
import { z } from "zod";
import { botManager } from "#bots/manager/bot-manager.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import type { FleetCore } from "../fleet-types.ts";
import type { FleetCommand } from "./fleet-command.ts";
import { promptCommands } from "./prompts-by-cloud.ts";

/**
 * With 200 ids kept, the 201st pushes out the oldest, which would then run again if it were handed
 * out once more.
 */
const mostKept = 200;

/** The gateway may hand out a command twice, also after this page has loaded anew. */
const handledCommands = storedRecord<readonly string[]>({ key: "daravor_fleet_commands_done_v1", schema: entriesOf(z.string()), initial: [] });

export async function handleIncomingCloudCommand(core: FleetCore, command: FleetCommand): Promise<void> {
  if (handledCommands.getState().includes(command.id)) return;
  // Noted before it runs, so a command that fails halfway isn't repeated, nor one that is handed
  // out again while the first still runs. A type that neither table knows is noted too and does
  // nothing.
  handledCommands.update((ids) => [...ids, command.id].slice(-mostKept));
  promptCommands[command.commandType]?.(core, command);
  await deviceCommands[command.commandType]?.(core, command);
}

/**
 * Anything but a non-empty string counts as absent, so that the `??` defaults of the callers take
 * over.
 */
const textOf = ({ payload }: FleetCommand, name: string) => (typeof payload[name] === "string" && payload[name] ? payload[name] : undefined);
/**
 * The sender named on the command itself goes before the one named in its payload.
 */
const controllerOf = (command: FleetCommand) => command.fromDeviceId ?? textOf(command, "controllerDeviceId") ?? "remote_controller";

const deviceCommands: Partial<Record<string, (core: FleetCore, command: FleetCommand) => Promise<void>>> = {
  async remote_session_start({ manager, getState }, command) {
    const { id, fromDeviceName } = command;
    // Where the payload has no sessionId, the command's own id serves, so the session has an id in
    // either case.
    manager.applyIncomingRemoteSessionStart({
      sessionId: textOf(command, "sessionId") ?? id,
      controllerDeviceId: controllerOf(command),
      controllerDeviceName: fromDeviceName ?? textOf(command, "controllerDeviceName") ?? "Remote Vyra Bot",
      controllerOs: textOf(command, "controllerOs") ?? "windows", controllerEndpoint: textOf(command, "controllerEndpoint"), startedAt: Date.now(),
    });
    const { activeBotId, activeBotName, activeBotIcon } = getState().masterAccount;
    await manager.reportCloudCommandReply(id, { accepted: true, activeBotId, activeBotName, activeBotIcon });
  },

  async remote_session_end({ manager }, command) {
    const { id, fromDeviceName = "Remote Device" } = command;
    manager.applyIncomingRemoteSessionEnd(fromDeviceName, { sessionId: textOf(command, "sessionId") ?? id, controllerDeviceId: controllerOf(command) });
    await manager.reportCloudCommandReply(id, { ended: true });
  },

  async remote_session_reject({ manager }, command) {
    const { id, fromDeviceId, fromDeviceName } = command;
    manager.applyRemoteSessionRejectedByTarget(
      fromDeviceId ?? textOf(command, "rejectedByDeviceId") ?? "target_device", fromDeviceName ?? textOf(command, "rejectedByDeviceName") ?? "Remote Device",
      textOf(command, "sessionId"),
    );
    await manager.reportCloudCommandReply(id, { acknowledged: true });
  },

  async activate_bot({ manager, getState }, command) {
    const botId = textOf(command, "botId");
    // A bot that this device doesn't have ends it here, without a reply.
    if (!botId || !botManager.getState().bots.some(({ id }) => id === botId)) return;
    await botManager.selectBot(botId, undefined, true);
    const botName = textOf(command, "botName") ?? botId;
    const message = `Activated ${botName} on ${getState().masterAccount.deviceName}.`;
    await manager.reportCloudCommandReply(command.id, { activeBotId: botId, activeBotName: botName, message });
  },

  async trigger_update({ manager }, command) {
    const { message } = await manager.selfUpdateThisDevice(textOf(command, "downloadUrl"), command.fromDeviceName ?? "Cloud Fleet Update Hub");
    await manager.reportCloudCommandReply(command.id, { message });
  },
};
