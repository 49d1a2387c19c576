import { botManager } from "#bots/manager/bot-manager.ts";
import { loadHomeBasePairing } from "#models/home-base/home-base-pairing.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { accountWithoutHost } from "./account.ts";
import { lookForCommands } from "./cloud/look-for-commands.ts";
import { deviceFleetManager, fleetCore as core } from "./device-fleet-manager.ts";
import { ownDeviceName } from "./fleet-core.ts";
import { homeComputer } from "./home-computer.ts";
import { readPeers } from "./known-peers.ts";
import { keepControl } from "./remote/kept-control.ts";
import { servePeers } from "./remote/peer-requests.ts";

const { getState, update } = core;

/** Brings the owner's account back, and answers his other devices. For the main window, and for each of a phone. Gives back what ends it. */
export function startFleet(): () => void {
  const stopFollowingBot = botManager.subscribe(followActiveBot);
  // Other devices know this one by the name and id that its host gives it.
  const knowsItself = deviceFleetManager.refreshStatus();
  const stopKeeping = keepControl(core, Promise.all([knowsItself, readPeers(core)]));
  followActiveBot();
  if (!getShellBridge()) {
    startWithoutHost();
    return () => {
      stopKeeping();
      stopFollowingBot();
    };
  }
  const stopServing = servePeers(core);
  const stopLooking = lookForCommands(core);
  void knowsItself.then(() => deviceFleetManager.syncCloudFleetHeartbeat());
  return () => {
    stopLooking();
    stopServing();
    stopKeeping();
    stopFollowingBot();
  };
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
