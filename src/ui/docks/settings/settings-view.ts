import { observable } from "#platform/state/observable.ts";
import type { SettingsTabId } from "./settings-index.ts";

/** Where the owner last was in the settings, as long as this window stands. */
export const settingsView = observable<{ tab: SettingsTabId; developerAdvancedEnabled: boolean }>({
  tab: "models",
  developerAdvancedEnabled: false,
});

export function openSettingsTab(tab: SettingsTabId): void {
  settingsView.update((view) => ({ ...view, tab }));
}
