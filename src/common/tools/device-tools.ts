import type { ToolGroup } from "./tool-facts.ts";

const noInstaller = {
  waitsFor: "there is no installer to send", instead: "The owner opens the studio on his phone or another computer by Settings, Devices, “Connect a device”.",
} as const;

/** The owner's other computers, his phone, and what is connected at home. */
export const deviceToolFacts = {
  remote_control_device: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["device"]], otherNames: { device: ["deviceName", "deviceId", "target", "query", "name"] },
    example: { device: "Laptop" }, guide: "lets another of the owner's computers answer from now on: his next prompts run there",
  },
  switch_back_local_device: { effect: "changes", reach: "devices", isToldOnDemand: true, example: {}, guide: "lets this computer answer again" },
  activate_remote_bot: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["device"], ["botId"]], otherNames: { device: ["deviceName", "deviceId", "target"], botId: ["bot", "query"] },
    example: { device: "Laptop", botId: "vyra_cofounder" }, guide: "lets another bot take over on one of the owner's computers",
  },
  push_install_device: { effect: "changes", reach: "devices", ...noInstaller },
  email_installer: { effect: "changes", reach: "devices", ...noInstaller },
  control_smart_tv: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["command"]], otherNames: { device: ["tv", "deviceName", "ip", "target"], command: ["action_name", "text", "query"] },
    example: { device: "Living room", command: "volume_up" },
    guide: 'works a television or an Android device at home: "power_off", "volume_up", "volume_down", "mute", "home", "back", "play", "pause", or "open" with a "url"',
  },
  throw_to_device: {
    effect: "changes", reach: "devices", isToldOnDemand: true, example: { title: "Quote for Ana", speak: "The quote is ready" }, guide: "hands what the owner is at to another device of his, or tells his watch",
  },
  send_watch_alert: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["body", "text"]], example: { title: "Order 7", body: "It has arrived" }, guide: "shows a message on the owner's watch",
  },
  control_smart_device: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["domain"], ["service"], ["entityId"]], otherNames: { entityId: ["entity_id", "target"], extra: ["data", "payload"] },
    example: { domain: "light", service: "turn_off", entityId: "light.kitchen" }, guide: 'works lights, heating, locks and the like by Home Assistant; "entityId" may be "all"',
  },
  wake_on_lan: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["mac"]], otherNames: { mac: ["macAddress", "target"] }, example: { mac: "a4:bb:6d:12:34:56" }, guide: "wakes a computer or television in the network",
  },
  scan_bluetooth_devices: { effect: "reads", reach: null, isToldOnDemand: true, example: {}, guide: "lists the watches, televisions and other devices that the studio knows" },
  scan_or_write_nfc: { effect: "changes", reach: "devices", waitsFor: "a computer has nothing to read such tags with" },
} as const satisfies ToolGroup;
