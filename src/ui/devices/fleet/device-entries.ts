import { Laptop, Plus, Smartphone, Tablet, type LucideIcon } from "lucide-react";
import { deviceFleetManager, fleetCore } from "#devices/fleet/device-fleet-manager.ts";
import { knownPeers, readPeers } from "#devices/fleet/known-peers.ts";
import type { UnifiedDeviceEntry } from "#devices/fleet/fleet-types.ts";
import { openSettings } from "../../docks/settings/settings-view.ts";
import type { MenuEntry } from "../../kit/overlays/menu-entries.tsx";

const signs: Partial<Record<string, LucideIcon>> = { phone: Smartphone, tablet: Tablet };
const openDevices = () => openSettings("devices");

/** The owner's devices in a menu: a choice lets one work for him, or ends that. */
export function deviceEntries(): MenuEntry[] {
  const target = deviceFleetManager.getState().remoteControlTarget?.id;
  return [
    { heading: "Devices" },
    ...deviceFleetManager.getUnifiedGoogleProfileDevices().map((device) => entryOf(device, target)),
    { label: "Connect a device…", icon: Plus, onSelect: openDevices },
  ];
}

function entryOf(device: UnifiedDeviceEntry, target?: string): MenuEntry {
  const { id, name, deviceCategory, installed, status, isThisDevice, appVersion, updateAvailable, ipOrStatusLabel, vyraNode } = device;
  const icon = signs[deviceCategory] ?? Laptop;
  const state = installed ? `${status === "online" ? "🟢 Online" : "🟡 Offline"} · v${appVersion}` : `Not Installed · ${ipOrStatusLabel}`;
  if (isThisDevice && updateAvailable) return { label: `Update ${name}…`, icon, hint: `This PC · ${state}`, onSelect: openDevices };
  if (isThisDevice || !vyraNode) return { label: name, icon, hint: isThisDevice ? `This PC · ${state}` : state, isDisabled: true, onSelect: () => {} };
  const isStranger = vyraNode.endpoint.startsWith("http") && !knownPeers.tokenOf(id);
  if (isStranger) return { label: `Connect with ${name}…`, icon, hint: state, onSelect: openDevices };
  const isTarget = id === target;
  return {
    label: isTarget ? `Disconnect ${name}` : `Work on ${name}`, icon, hint: state, isChecked: isTarget,
    onSelect: () => (isTarget ? deviceFleetManager.stopRemoteControl() : deviceFleetManager.startRemoteControl(vyraNode)),
  };
}

/** The service runs in one window, and this may be another. */
export function followDevices(listener: () => void): () => void {
  void deviceFleetManager.refreshStatus();
  void readPeers(fleetCore);
  return deviceFleetManager.subscribe(listener);
}
