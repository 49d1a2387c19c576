/*
 * Puts into words which device or smart home entity an action is aimed at. The map at the end
 * gives each device tool its finder: for another computer, for a device on the home network, or
 * for Home Assistant entities. A finder resolves to a list of sentences, and the list is empty
 * where nothing, or nothing definite, is found.
 */
import { devicesMeant } from "#common/devices-at-home.ts";
import { meantByName } from "#common/text/meant-by-name.ts";
import type { deviceToolFacts } from "#common/tools/device-tools.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { listHomeEntities } from "#devices/smart/home-assistant.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { homeOrderIn, namedAtHome } from "../../browser/actions/guards/home-guard.ts";
import { findDevice } from "../device-tools.ts";
import { saysAll, type Finder, type FindersOf } from "./finder.ts";

const otherComputer: Finder = async ({ action }) => {
  const device = findDevice(action);
  // A string from findDevice means that it has no device to give, so nothing is told.
  return typeof device === "string" ? [] : [`“${nameOf(device)}” (${device.os}) is the device that is meant, and its bot is “${device.activeBotName ?? "unknown"}”`];
};

/** Without a name, it is his usual one. */
const atHome: Finder = async ({ action }) => {
  const { pairedDevices } = await smartDeviceHub.refreshState();
  // Devices without an IP address are not considered. Two matches fill "another" as well, and then
  // neither is told.
  const [device, another] = devicesMeant(pairedDevices.filter(({ ip }) => ip), actionText(action, "device"), loadSettings().defaultSmartTvIp);
  return device && !another ? [`“${device.name}” (${device.type}, ${device.ip}) is the device that is meant`] : [];
};

export const ofDevices: FindersOf<typeof deviceToolFacts> = {
  remote_control_device: otherComputer,
  switch_back_local_device: saysAll,
  activate_remote_bot: otherComputer,
  push_install_device: saysAll,
  control_smart_tv: atHome,
  throw_to_device: atHome,
  send_watch_alert: saysAll,
  /** "switch.relay_3" may be the alarm. */
  async control_smart_device({ action }) {
    const { domain } = homeOrderIn(action);
    const named = namedAtHome(action).map((one) => one.toLowerCase());
    // For an order in the domain "light" that names "switch.relay_3", both "light" and "switch"
    // are listed, or the relay could not be found by its id.
    const domains = new Set([domain, ...named.flatMap((one) => /^([a-z\d_]+)\./.exec(one)?.[1] ?? [])]);
    const entities = (await Promise.all([...domains].map((one) => listHomeEntities(one, loadSettings())))).flatMap((some) => some ?? []);
    const ofKind = entities.filter(({ id }) => id.startsWith(`${domain}.`));
    // "all" and plain names stay within the order's own domain, while a name with a dot has to
    // equal an entity's id, whatever its domain.
    const meant = new Set(named.flatMap((one) => (one === "all" ? ofKind : one.includes(".") ? entities.filter(({ id }) => id === one) : meantByName(ofKind, one))));
    const nameOfEntity = (id: string) => entities.find((entity) => entity.id === id)?.name || id;
    return [...meant].filter(({ name }) => name).map(({ id, name, sets, now }) => `${id} is "${name}" at his home${now ? `, and stands at: ${now}` : ""}${sets.length > 0 ? `, and sets ${sets.map(nameOfEntity).join(", ")}` : ""}`);
  },
  // Where the action gives a MAC address, no device is looked up.
  wake_on_lan: async (step) => (actionText(step.action, "mac") ? [] : atHome(step)),
};
