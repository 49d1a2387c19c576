import type { ToolGroup } from "./tool-facts.ts";

/** The owner's other computers, his phone, and what is connected at home. */
export const deviceToolFacts = {
  remote_control_device: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["device"]], otherNames: { device: ["deviceName", "deviceId", "target", "query", "name"], prompt: ["task", "text"] },
    example: { device: "Laptop", prompt: "Count the clients at clients.test" },
    guide: 'has another of the owner\'s computers do a task, and brings its answer; without "prompt", that computer answers him from now on',
  },
  switch_back_local_device: { effect: "changes", reach: "devices", isToldOnDemand: true, example: {}, guide: "lets this computer answer again" },
  activate_remote_bot: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["device"], ["botId"]], otherNames: { device: ["deviceName", "deviceId", "target"], botId: ["bot", "query"] },
    example: { device: "Laptop", botId: "vyra_cofounder" }, guide: "lets another bot take over on one of the owner's computers",
  },
  push_install_device: {
    effect: "changes", reach: "devices", isToldOnDemand: true, otherNames: { device: ["deviceName", "name", "target"], os: ["platform"] },
    example: { device: "Ana's phone" }, guide: "shows the owner a picture to scan and a link, by which one more phone or computer of his is connected",
  },
  email_installer: {
    effect: "changes", reach: "devices", waitsFor: "there is no installer to send",
    instead: "push_install_device shows the owner a link that connects one more device.",
  },
  control_smart_tv: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["command"]], otherNames: { device: ["tv", "deviceName", "ip", "target"], command: ["action_name", "query"], message: ["text"] },
    example: { device: "Living room", command: "volume_up" },
    guide: 'works a television or an Android device at home: "power_off", "volume_up", "volume_down", "mute", "home", "back", "play", "pause", "open" with a "url", or "say" with a "message" to show',
  },
  throw_to_device: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["url", "speak", "text", "title"]], otherNames: { device: ["tv", "deviceName", "target"], speak: ["message"] },
    example: { device: "Living room", title: "Quote for Ana", url: "https://tea.example/quote" }, guide: 'opens an address on the owner\'s television, or shows a line there and on his watch ("speak")',
  },
  send_watch_alert: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["body", "text"]], example: { title: "Order 7", body: "It has arrived" }, guide: "shows a message on the owner's watch",
  },
  control_smart_device: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["domain"], ["service"], ["entityId"]], otherNames: { entityId: ["entity_id", "target"], extra: ["data", "payload"] },
    example: { domain: "light", service: "turn_off", entityId: "light.kitchen" }, guide: 'works lights, heating, locks and the like by Home Assistant; "entityId" may be "all", and "extra" holds what else the service takes, such as { "temperature": 21 }',
  },
  wake_on_lan: {
    effect: "changes", reach: "devices", isToldOnDemand: true, needs: [["mac", "device"]], otherNames: { mac: ["macAddress"], device: ["deviceName", "target", "name"] },
    example: { device: "Living room" }, guide: 'wakes a television in the network, or any computer by its "mac"',
  },
  scan_bluetooth_devices: { effect: "reads", reach: null, isToldOnDemand: true, example: {}, guide: "lists the watches, televisions and other devices that the studio knows" },
  scan_or_write_nfc: { effect: "changes", reach: "devices", waitsFor: "a computer has nothing to read such tags with" },
} as const satisfies ToolGroup;
