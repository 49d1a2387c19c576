import { desktopAppBridge } from "../desktop-apps/desktop-app-bridge.ts";
import { followOtherWindows } from "./smart-device-hub.ts";

/** What answers at the owner's home and in his office. Gives back what ends it. */
export function startHome(): () => void {
  void desktopAppBridge.scanInstalledApps();
  return followOtherWindows();
}
