/*
 * Chooses the devices tab first and then sends the event for the right dock, with "settings" as
 * its content.
 */
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { openSettingsTab } from "../../docks/settings/settings-view.ts";

export function openDeviceSettings(): void {
  openSettingsTab("devices");
  sendWindowEvent("daravor-open-right-dock", "settings");
}
