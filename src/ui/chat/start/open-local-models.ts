import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { openSettingsTab } from "../../docks/settings/settings-view.ts";

/** There the studio brings a model onto this computer, which needs no key. */
export function openLocalModels(): void {
  openSettingsTab("local_brain");
  sendWindowEvent("daravor-open-right-dock", "settings");
}
