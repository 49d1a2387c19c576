import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { deviceToolFacts } from "#common/tools/device-tools.ts";
import { actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { knownPeers } from "#devices/fleet/known-peers.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";

function findDevice(action: AgentAction): FleetDevice | string {
  const wanted = actionText(action, "device").trim().toLowerCase();
  const others = deviceFleetManager.getState().activeDaraVorDevices.filter(({ isThisDevice }) => !isThisDevice);
  const found = others.find((device) => device.id === wanted || nameOf(device).toLowerCase().includes(wanted));
  if (found?.endpoint.startsWith("http") && !knownPeers.tokenOf(found.id)) return `⚠️ ${nameOf(found)} hasn't let this computer in. The owner types its code in Settings, Devices.`;
  if (found) return found;
  return others.length > 0
    ? `⚠️ There is no "${wanted}". The owner's other devices: ${others.map(nameOf).join(", ")}.`
    : "⚠️ No other device is connected. The owner does that in Settings, Devices.";
}

const remoteControl: ExtendedTool = async (action, { logActivity, signal }) => {
  const device = findDevice(action);
  if (typeof device === "string") return { outcome: "failed", text: device };
  signal.throwIfAborted();
  deviceFleetManager.startRemoteControl(device);
  logActivity(action.tool, `${nameOf(device)} answers from now on`);
  return { outcome: "done", text: `${nameOf(device)} answers the owner's next prompts. This turn still runs here.` };
};

const activateBot: ExtendedTool = async (action, { logActivity, signal }) => {
  const device = findDevice(action);
  if (typeof device === "string") return { outcome: "failed", text: device };
  signal.throwIfAborted();
  const { ok, message } = await deviceFleetManager.activateBotOnRemoteDevice(device, actionText(action, "botId"));
  logActivity(action.tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: message };
};

const controlTv: ExtendedTool = async (action, { logActivity, signal }) => {
  const wanted = actionText(action, "device").toLowerCase();
  const devices = (await smartDeviceHub.refreshState()).pairedDevices.filter(({ ip }) => ip);
  const device = devices.find(({ name, ip }) => ip === wanted || name.toLowerCase().includes(wanted));
  if (!device?.ip) return { outcome: "failed", text: `⚠️ There is no such device. Known: ${devices.map(({ name }) => name).join(", ") || "none. The owner looks for them in Settings, Devices"}.` };
  signal.throwIfAborted();
  const { ok, message } = await smartDeviceHub.controlSmartTvOrAdb({ ...action, brand: device.brand, ip: device.ip, command: actionText(action, "command") });
  logActivity(action.tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: message };
};

const controlHome: ExtendedTool = async (action, { logActivity, signal }) => {
  signal.throwIfAborted();
  const { extra } = action;
  const { ok, message } = await smartDeviceHub.callHomeAssistantService(
    actionText(action, "domain"), actionText(action, "service"), actionText(action, "entityId"), loadSettings(), typeof extra === "object" && extra !== null ? extra : {},
  );
  logActivity(action.tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: message };
};

const alertWatch: ExtendedTool = async (action, { logActivity, signal }) => {
  signal.throwIfAborted();
  const isSent = await smartDeviceHub.sendBleWatchNotification(actionText(action, "title") || "Vyra Bot", actionText(action, "body", "text"));
  logActivity(action.tool, isSent ? "Told the owner's watch" : "No watch is connected", isSent ? undefined : { status: "failed" });
  return isSent ? { outcome: "done", text: "The watch shows it." } : { outcome: "failed", text: "⚠️ No watch is connected. The owner connects it in Settings, Devices." };
};

const handOff: ExtendedTool = async (action, { logActivity, signal }) => {
  signal.throwIfAborted();
  await smartDeviceHub.throwToDevice({ title: actionText(action, "title"), speak: actionText(action, "speak", "text"), ...(actionText(action, "url") && { url: actionText(action, "url") }) });
  logActivity(action.tool, "Handed over to another device");
  return { outcome: "done", text: "It was handed over." };
};

const wake: ExtendedTool = async (action, { logActivity, signal }) => {
  signal.throwIfAborted();
  const { ok, message } = await smartDeviceHub.controlSmartTvOrAdb({ brand: "any", ip: "255.255.255.255", command: "wake", mac: actionText(action, "mac") });
  logActivity(action.tool, message, ok ? undefined : { status: "failed" });
  return { outcome: ok ? "done" : "failed", text: message };
};

export const deviceTools: HandlersOf<typeof deviceToolFacts> = {
  remote_control_device: remoteControl,
  async switch_back_local_device(action, { logActivity, signal }) {
    signal.throwIfAborted();
    deviceFleetManager.stopRemoteControl();
    logActivity(action.tool, "This computer answers again");
    return { outcome: "done", text: "This computer answers again." };
  },
  activate_remote_bot: activateBot,
  control_smart_tv: controlTv,
  throw_to_device: handOff,
  send_watch_alert: alertWatch,
  control_smart_device: controlHome,
  wake_on_lan: wake,
  async scan_bluetooth_devices() {
    const { pairedDevices } = await smartDeviceHub.refreshState();
    const list = pairedDevices.map(({ name, type, status }) => `- ${name} (${type}, ${status})`).join("\n");
    return { outcome: "done", text: list || "The studio knows no device. A watch is connected by the owner himself, in Settings, Devices." };
  },
};
