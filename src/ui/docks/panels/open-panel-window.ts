import { openStudioWindow } from "#platform/windows/open-studio-window.ts";

const sizes = {
  system: { width: 460, height: 640 },
  "mission-control": { width: 460, height: 640 },
  "command-center": { width: 1560, height: 920 },
};

/** A panel in a window beside other work; the name is what the window's address says. */
export function openPanelWindow(panel: keyof typeof sizes): void {
  openStudioWindow(`popout=${panel}`, `vyra_popout_${panel.replace("-", "_")}`, sizes[panel]);
}
