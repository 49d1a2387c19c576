import { botManager } from "#bots/manager/bot-manager.ts";
import type { FleetDevice, GoogleProfileDevice } from "#common/fleet/fleet-device.ts";
import { doorPort } from "#common/fleet/door-protocol.ts";
import { nameOf, usualBot } from "../fleet-core.ts";
import type { FleetCore, RemoteOperations } from "../fleet-types.ts";
import { holdSession } from "./hold-session.ts";
import { dispatchRemoteSessionSignal } from "./session-signals.ts";

type SessionControl = Pick<RemoteOperations,
  "startRemoteControl" | "stopRemoteControl" | "setRemoteViewMode" | "applyRemoteSessionRejectedByTarget" | "dismissRejectedNotice">;

/** From here on this device shows itself again. */
const notControlling = {
  remoteControlTarget: undefined, remoteViewMode: "local", isPopOutMirrorOpen: false, localBeforeRemoteBotId: undefined, remoteScreenDataUrl: undefined,
  remoteProblem: undefined,
} as const;

export function createSessionControl(core: FleetCore): SessionControl {
  let line = new AbortController();
  const refusals = new Set<string>();
  const ownName = (instead: string) => core.getState().masterAccount.deviceName || instead;
  const showBot = (botId: string | undefined) => {
    if (botId) void botManager.selectBot(botId, undefined, true).catch(() => {});
  };
  const localBot = () => {
    const { localBeforeRemoteBotId, masterAccount } = core.getState();
    return localBeforeRemoteBotId || botManager.getState().activeBotId || masterAccount.activeBotId;
  };

  const comeHome = () => {
    const { localBeforeRemoteBotId } = core.getState();
    core.update({ ...notControlling, lastStatusMessage: "Switched back to controlling your local Vyra Bot device." });
    showBot(localBeforeRemoteBotId);
  };

  return {
    startRemoteControl(given) {
      if ("isThisDevice" in given && given.isThisDevice) return core.manager.stopRemoteControl();
      const target = asFleetDevice(given);
      const [name, os] = [nameOf(target), target.os];
      const localBeforeRemoteBotId = localBot();
      core.update({
        remoteControlTarget: target, remoteViewMode: "remote", localBeforeRemoteBotId, remoteSessionRejectedNotice: undefined, remoteProblem: undefined,
        // It may show the device that came before.
        remoteScreenDataUrl: undefined,
        lastStatusMessage: `📡 Remoted into ${name} (${os.toUpperCase()}). Your UI is now mirroring ${name} — use the top switcher to toggle between [📡 Remote UI] and [💻 My UI]!`,
      });
      showBot(target.activeBotId);
      core.manager.recordRemoteAuditEntry({
        controllerDevice: ownName("My Desktop PC"), targetDevice: name, targetOs: os || "android", actionType: "session_start",
        summary: `Started remote control session on "${name}" (${target.ip})`,
        details: `Active Bot: ${target.activeBotIcon ?? "✨"} ${target.activeBotName ?? "Vyra Bot"}`,
      });
      line.abort();
      line = new AbortController();
      void holdSession(core, target, line.signal, {
        onFirstAnswer() {
          void core.manager.captureRemoteDeviceScreen(target, true);
          void core.manager.fetchRemoteChatHistory(target);
          void core.manager.fetchRemoteBotConfig(target);
        },
        onOver: comeHome,
      });
    },

    stopRemoteControl() {
      const { remoteControlTarget: target } = core.getState();
      comeHome();
      if (!target) return;
      line.abort();
      core.manager.recordRemoteAuditEntry({
        controllerDevice: ownName("My Desktop PC"), targetDevice: nameOf(target), targetOs: target.os || "android", actionType: "session_end",
        summary: `Ended remote control session on "${nameOf(target)}"`,
      });
      void dispatchRemoteSessionSignal(core, target, "end");
    },

    setRemoteViewMode(mode) {
      const { remoteControlTarget: target, localBeforeRemoteBotId } = core.getState();
      if (!target) return core.update({ remoteViewMode: "local" });
      const name = nameOf(target);
      if (mode === "local") {
        core.update({
          remoteViewMode: "local", lastStatusMessage: `💻 Viewing My Local UI (${ownName("this device")}). Click "📡 Remote UI" in the top switcher to flip back to ${name}!`,
        });
        return showBot(localBeforeRemoteBotId);
      }
      core.update({
        remoteViewMode: "remote", localBeforeRemoteBotId: localBot(), lastStatusMessage: `📡 Viewing & Controlling Remote UI: ${name} (${target.os.toUpperCase()}).`,
      });
      showBot(target.activeBotId);
    },

    applyRemoteSessionRejectedByTarget(deviceId, deviceName, signalId = "") {
      // The cloud brings it minutes after the device's own word, when the owner may work there again.
      if (refusals.has(signalId)) return;
      if (signalId) refusals.add(signalId);
      line.abort();
      const { localBeforeRemoteBotId } = core.getState();
      const name = deviceName || "Remote Device";
      const message = `"${name}" manually rejected your remote control session and took back local control.`;
      core.update({
        ...notControlling, lastStatusMessage: `🚫 Remote Session Rejected: ${message}`,
        remoteSessionRejectedNotice: { rejectedByDeviceId: deviceId, rejectedByDeviceName: name, rejectedAt: Date.now(), message },
      });
      showBot(localBeforeRemoteBotId);
      core.manager.recordRemoteAuditEntry({
        controllerDevice: ownName("This Device"), targetDevice: name, targetOs: "android", actionType: "session_rejected",
        summary: `${name} rejected remote session and took back local control`,
      });
    },

    dismissRejectedNotice: () => core.update({ remoteSessionRejectedNotice: undefined }),
  };
}

function asFleetDevice(device: FleetDevice | GoogleProfileDevice): FleetDevice {
  if ("endpoint" in device) return device;
  const { id, name = id, os = "", ip } = device;
  return {
    id, name, os, appVersion: "", buildTimestamp: 0, ip: ip ?? "Google Cloud Fleet", endpoint: ip ? `http://${ip}:${doorPort}` : `cloud://${id}`,
    ...usualBot, isThisDevice: false, status: "online",
  };
}
