import { desktopAppBridge } from "../desktop-apps/desktop-app-bridge.ts";
import { followCalls } from "../receptionist/follow-calls.ts";
import { smartDeviceHub } from "./smart-device-hub.ts";

/** What answers at the owner's home and in his office. Gives back what ends it. */
export function startHome(): () => void {
  void smartDeviceHub.refreshState();
  void desktopAppBridge.scanInstalledApps();
  return followCalls();
}
