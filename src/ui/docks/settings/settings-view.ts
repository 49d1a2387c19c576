import { observable } from "#platform/state/observable.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import type { SettingsTabId } from "./settings-index.ts";

/** Where the owner last was in the settings, as long as this window stands. */
export const settingsView = observable<{ tab: SettingsTabId; developerAdvancedEnabled: boolean }>({
  tab: "models",
  developerAdvancedEnabled: false,
});

/** From within the settings. */
export function showSettingsTab(tab: SettingsTabId): void {
  settingsView.update((view) => ({ ...view, tab }));
}

/** From anywhere else. */
export function openSettings(tab: SettingsTabId): void {
  showSettingsTab(tab);
  sendWindowEvent("daravor-open-right-dock", "settings");
}
