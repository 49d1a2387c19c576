/*
 * Switches the active bot on a chosen device. For this device it just selects the bot; for another
 * it tries the direct way by its endpoint and also sends a cloud command. Either one counts as
 * success, but only a direct answer changes the fleet state at once.
 */
import { botManager } from "#bots/manager/bot-manager.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendCloudCommand } from "../cloud/gateway-calls.ts";
import { nameOf } from "../fleet-core.ts";
import type { FleetCore, RemoteOperations } from "../fleet-types.ts";

/** Lets another bot take over on one of the owner's devices. */
export function createRemoteActivation(core: FleetCore): Pick<RemoteOperations, "activateBotOnRemoteDevice"> {
  return {
    async activateBotOnRemoteDevice(device, bot) {
      const botId = typeof bot === "string" ? bot : bot.id;
      // A bot that isn't known here can still be asked for: its id then serves as its name.
      const { name: botName, icon: botIcon } = botManager.getState().bots.find(({ id }) => id === botId) ?? { name: botId, icon: "🤖" };
      const selectHere = () => botManager.selectBot(botId, undefined, true).catch(() => {});
      if (device.isThisDevice) {
        await selectHere();
        return { ok: true, message: `Activated ${botIcon} ${botName} on this device.` };
      }
      const name = nameOf(device);
      core.manager.recordRemoteAuditEntry({
        controllerDevice: core.getState().masterAccount.deviceName || "My Desktop PC", targetDevice: name, targetOs: device.os || "android",
        actionType: "bot_switched", summary: `Remotely switched active bot on "${name}" to ${botIcon} ${botName}`, details: `Bot ID: ${botId}`,
      });
      // A failed call becomes null, so that the cloud command below still gets its turn.
      const told = device.endpoint.startsWith("http")
        ? await getShellBridge()?.fleetActivateRemoteBot?.({ endpoint: device.endpoint, botId, botName, botIcon }).catch(() => null)
        : null;
      const isQueued = await sendCloudCommand(core, device.id, "activate_bot", { botId, botName, botIcon });
      if (!told?.ok && !isQueued) return { ok: false, message: `${name} doesn't answer, or doesn't have that bot. Nothing was changed there.` };

      const { remoteControlTarget: target, remoteViewMode } = core.getState();
      // While the owner is working on that device from here, this studio's own bot follows, unless
      // he is looking at the local view.
      if (target?.id === device.id && remoteViewMode !== "local") await selectHere();
      const bots = { activeBotId: botId, activeBotName: botName, activeBotIcon: botIcon };
      // Only the command is queued, so the device list keeps the old bot until the device has
      // really switched.
      if (!told?.ok) {
        const message = `${botIcon} ${botName} takes over on "${name}" as soon as it is online.`;
        core.update({ lastStatusMessage: message });
        return { ok: true, message };
      }
      const message = `Remotely activated ${botIcon} ${botName} on "${name}"!`;
      // The control target is a separate entry beside the list, so both must change or they would
      // show different bots.
      core.update((state) => ({
        activeDaraVorDevices: state.activeDaraVorDevices.map((one) => (one.id === device.id ? { ...one, ...bots } : one)),
        remoteControlTarget: state.remoteControlTarget?.id === device.id ? { ...state.remoteControlTarget, ...bots } : state.remoteControlTarget,
        lastStatusMessage: message,
      }));
      return { ok: true, message };
    },
  };
}
