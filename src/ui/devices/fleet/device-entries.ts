/*
 * Turns the fleet's state into menu entries, as it stands at the moment of the call. Each device
 * gives an entry that connects it, works on it or ends that, with an entry for its update below
 * where it is outdated. The entries are a snapshot and don't change by themselves: whoever shows
 * them uses followDevices to hear of changes, and then builds them anew. That function also starts
 * the requests whose results the entries are made from.
 */
import { Laptop, Plus, RefreshCw, Smartphone, Tablet, type LucideIcon } from "lucide-react";
import type { GoogleProfileDevice } from "#common/fleet/fleet-device.ts";
import { deviceFleetManager, fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import { isStranger, readPeers } from "#devices/fleet/known-peers.ts";
import type { UnifiedDeviceEntry } from "#devices/fleet/fleet-types.ts";
import { takesUpdates } from "#devices/fleet/updates/update-push.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isOwnersMainWindow } from "#platform/windows/owners-main-window.ts";
import { openSettings } from "../../docks/settings/settings-view.ts";
import type { MenuEntry } from "../../kit/overlays/menu-entries.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";

/**
 * Every other category, "computer" among them, gets the laptop in entryOf.
 */
const signs: Partial<Record<string, LucideIcon>> = { phone: Smartphone, tablet: Tablet };
const openDevices = () => openSettings("devices");

/** The owner's devices in a menu: a choice lets one work for him, or ends that. */
export function deviceEntries(): MenuEntry[] {
  const devices = deviceFleetManager.getUnifiedGoogleProfileDevices();
  const outdated = devices.filter(isOutdated);
  // The flatMap keeps each update right below its device. Of three devices with one outdated, the
  // menu has six lines: heading, three devices, one update and the connect entry. With two
  // outdated it has eight, because the common update comes in only from the second one on. The
  // empty id at the end stands for no particular device.
  return [
    { heading: "Devices" },
    ...devices.flatMap((device) => [entryOf(device), ...(isOutdated(device) ? [updateEntry(device)] : [])]),
    ...(outdated.length > 1 ? [updateEntry()] : []),
    { label: "Connect a device…", icon: Plus, onSelect: () => connect({ id: "" }) },
  ];
}

/**
 * Without a node there is nothing to push to. A problem in the central status holds back this
 * device alone; the others are still judged by takesUpdates.
 */
function isOutdated({ updateAvailable, isThisDevice, vyraNode }: UnifiedDeviceEntry): boolean {
  if (!updateAvailable || !vyraNode) return false;
  if (isThisDevice && deviceFleetManager.getState().centralUpdateStatus?.problem) return false;
  // This device counts where there is no shell, or where the shell has fleetSelfUpdate. A shell
  // without it gets no update entry.
  return isThisDevice ? !getShellBridge() || getShellBridge()?.fleetSelfUpdate !== undefined : takesUpdates(fleetCore, vyraNode);
}

/** Without a device, for all of them. */
function updateEntry(device?: UnifiedDeviceEntry): MenuEntry {
  // A device without a node would end up as the entry for all of them, so only outdated ones are
  // passed in: isOutdated has made sure of their node.
  const node = device?.vyraNode;
  return {
    label: node ? `Update ${device.name}` : "Update all devices", icon: RefreshCw, isDisabled: deviceFleetManager.getState().isPushingUpdate,
    onSelect: () => void tell(node ? deviceFleetManager.pushUpdateToSingleDevice(node) : deviceFleetManager.pushUpdateToAllDevices()),
  };
}

/**
 * The message is shown in either case; ok only decides the tone.
 */
async function tell(step: Promise<{ ok: boolean; message: string }>): Promise<void> {
  const { ok, message } = await step;
  showToast(message, ok ? {} : { tone: "failed" });
}

/** Where no device can be let in, the settings say what to do. */
function connect(device: GoogleProfileDevice): void {
  // Looks only at whether the call exists, without making it. With no bridge the settings open as
  // well.
  if (getShellBridge()?.fleetStartPairing) void deviceFleetManager.pushInstallToGoogleDevice(device);
  else openDevices();
}

/**
 * The order of the tests counts. A googleDevice is still to be connected and goes first. This
 * device and those without a node can't be chosen, and after that test vyraNode is certain for the
 * rest. A stranger needs its code, which is entered in the settings, so only what is left can be
 * worked on.
 */
function entryOf({ id, name, deviceCategory, installed, status, isThisDevice, appVersion, ipOrStatusLabel, vyraNode, googleDevice }: UnifiedDeviceEntry): MenuEntry {
  const icon = signs[deviceCategory] ?? Laptop;
  // An installed device that is online with version 1.2.0 reads "🟢 Online · v1.2.0". Any other
  // status counts as offline.
  const state = installed ? `${status === "online" ? "🟢 Online" : "🟡 Offline"} · v${appVersion}` : `Not Installed · ${ipOrStatusLabel}`;
  if (googleDevice) return { label: `Connect ${name}…`, icon, hint: state, onSelect: () => connect(googleDevice) };
  if (isThisDevice || !vyraNode) return { label: name, icon, hint: `This PC · ${state}`, isDisabled: true, onSelect: () => {} };
  if (isStranger(vyraNode)) return { label: `Connect with ${name}…`, icon, hint: state, onSelect: openDevices };
  // Settled when the entry is built, for the label, the check mark and the choice alike. An entry
  // that reads "Disconnect" therefore stops the work, even if the target has changed since.
  const isTarget = id === deviceFleetManager.getState().remoteControlTarget?.id;
  return {
    label: isTarget ? `Disconnect ${name}` : `Work on ${name}`, icon, hint: state, isChecked: isTarget,
    onSelect: () => (isTarget ? deviceFleetManager.stopRemoteControl() : deviceFleetManager.startRemoteControl(vyraNode)),
  };
}

/** The service runs in one window, and this may be another. */
export function followDevices(listener: () => void): () => void {
  // Nothing is awaited here: the menu can show what is known at once, and later results reach the
  // listener through the subscription.
  void deviceFleetManager.refreshStatus();
  void readPeers(fleetCore);
  // Asks only in the main window and only while no status is there, so opening the menu again
  // doesn't repeat a check that has brought one.
  if (isOwnersMainWindow() && !deviceFleetManager.getState().centralUpdateStatus) void deviceFleetManager.checkCentralUpdates(true);
  // The caller gets back what ends the subscription, and has to call it when the menu goes.
  return deviceFleetManager.subscribe(listener);
}
