import type { ToolGroup } from "./tool-facts.ts";

const noFleet = { waitsFor: "other devices can't be connected to the studio so far" } as const;
const noHome = { waitsFor: "home devices can't be connected to the studio so far" } as const;

/** The owner's other computers, his phone, and what is connected at home. */
export const deviceToolFacts = {
  remote_control_device: { effect: "changes", reach: "devices", ...noFleet },
  switch_back_local_device: { effect: "changes", reach: "devices", ...noFleet },
  activate_remote_bot: { effect: "changes", reach: "devices", ...noFleet },
  push_install_device: { effect: "changes", reach: "devices", ...noFleet },
  email_installer: { effect: "changes", reach: "devices", ...noFleet },
  control_smart_tv: { effect: "changes", reach: "devices", ...noHome },
  throw_to_device: { effect: "changes", reach: "devices", ...noHome },
  send_watch_alert: { effect: "changes", reach: "devices", ...noHome },
  control_smart_device: { effect: "changes", reach: "devices", ...noHome },
  wake_on_lan: { effect: "changes", reach: "devices", ...noHome },
  scan_bluetooth_devices: { effect: "changes", reach: "devices", ...noHome },
  scan_or_write_nfc: { effect: "changes", reach: "devices", ...noHome },
} as const satisfies ToolGroup;
