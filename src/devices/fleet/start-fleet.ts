import { botManager } from "#bots/manager/bot-manager.ts";
import { loadHomeBasePairing } from "#models/home-base/home-base-pairing.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { runInOwnersMainWindow } from "#platform/windows/owners-main-window.ts";
import { accountWithoutHost } from "./account.ts";
import { lookForCommands } from "./cloud/look-for-commands.ts";
import { deviceFleetManager, fleetCore as core } from "./device-fleet-manager.ts";
import { ownDeviceName } from "./fleet-core.ts";
import { homeComputer } from "./home-computer.ts";
import { readPeers } from "./known-peers.ts";
import { keepControl } from "./remote/kept-control.ts";
import { servePeers } from "./remote/peer-requests.ts";

const { getState, update } = core;

/** Brings the owner's account and his other devices back, as each window with a chat has to know them. Gives back what ends it. */
export function startFleet(): () => void {
  const stops = [botManager.subscribe(followActiveBot)];
  if (getShellBridge()) {
    const refresh = () => void readDevices();
    stops.push(onBroadcast("daravor_devices", refresh, refresh));
    void knowDevices();
  } else {
    stops.push(keepControl(core, knowDevices()));
    startWithoutHost();
  }
  followActiveBot();
  return () => stops.toReversed().forEach((stop) => stop());
}

/** Goes on with what the owner has done on other devices, and answers these. For the main window of each browser. Gives back what ends it. */
export function serveFleet(): () => void {
  if (!getShellBridge()) return () => {};
  const stops = [keepControl(core, knowDevices()), runInOwnersMainWindow(answerDevices)];
  return () => stops.toReversed().forEach((stop) => stop());
}

function answerDevices(): () => void {
  const stops = [servePeers(core), lookForCommands(core)];
  void knowDevices().then(() => deviceFleetManager.syncCloudFleetHeartbeat());
  return () => stops.toReversed().forEach((stop) => stop());
}

let known: Promise<unknown> | undefined;

function knowDevices(): Promise<unknown> {
  return (known ??= readDevices());
}

/** Other devices know this one by the name and id that its host gives it. */
function readDevices(): Promise<unknown> {
  return Promise.all([deviceFleetManager.refreshStatus(), readPeers(core)]);
}

/** A phone works on the computer that has let it in. */
function startWithoutHost(): void {
  const account = { ...getState().masterAccount, ...accountWithoutHost() };
  update((state) => ({
    masterAccount: account,
    activeDaraVorDevices: state.activeDaraVorDevices.map((device) =>
      device.isThisDevice ? { ...device, id: account.deviceId, name: ownDeviceName(account.deviceName), os: account.os } : device),
  }));
  const pairing = loadHomeBasePairing();
  if (!pairing?.studio) return;
  const computer = homeComputer(pairing);
  update((state) => ({ activeDaraVorDevices: [...state.activeDaraVorDevices, computer] }));
  deviceFleetManager.startRemoteControl(computer);
}

let lastBotId = "";

/** While this device mirrors another one, its own bot is the one from before; whom the owner turns to then is to work there. */
function followActiveBot(): void {
  const bot = botManager.getActiveBot();
  if (!bot || bot.id === lastBotId) return;
  lastBotId = bot.id;
  const active = { activeBotId: bot.id, activeBotName: bot.name, activeBotIcon: bot.icon };
  update(({ remoteControlTarget: target, remoteViewMode, masterAccount, activeDaraVorDevices }) => {
    if (target && remoteViewMode === "remote") return { remoteControlTarget: { ...target, ...active } };
    return {
      // It is the one to come back to.
      ...(target && { localBeforeRemoteBotId: bot.id }),
      masterAccount: { ...masterAccount, ...active },
      activeDaraVorDevices: activeDaraVorDevices.map((device) => (device.isThisDevice ? { ...device, ...active } : device)),
    };
  });
}
