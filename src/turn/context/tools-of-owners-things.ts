/*
 * Writes the part of the prompt that names the tools fitting what the owner has connected. Each
 * call reads settings, smart devices, fleet and desktop programs afresh, and some tools also hang
 * on words in the goal. The chosen names become lines with an example and a guide, followed by the
 * programs, computers and televisions they can reach. Without a chosen tool the result is an empty
 * string.
 */
import { scriptLanguages } from "#common/desktop-apps/known-desktop-apps.ts";
import { businessToolFacts } from "#common/tools/business-tools.ts";
import { deviceToolFacts } from "#common/tools/device-tools.ts";
import { machineToolFacts } from "#common/tools/machine-tools.ts";
import type { ToolGroup } from "#common/tools/tool-facts.ts";
import { mayNeedApps } from "#connectors/agent/connected-apps-for.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { desktopAppBridge } from "#devices/desktop-apps/desktop-app-bridge.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { isStranger } from "#devices/fleet/known-peers.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { loadSettings } from "#settings/settings-store.ts";

/**
 * On a tool name that two tables share, the later spread wins, so the business facts go before the
 * machine and device facts.
 */
const tools: ToolGroup = { ...deviceToolFacts, ...machineToolFacts, ...businessToolFacts };
/**
 * Word boundaries keep "excellent" from passing for "excel", while "spreadsheets" and "docx"
 * match. Without the g flag, test() keeps no position between calls.
 */
const aboutDesktopApps = /\b(?:blender|freecad|excel|(?:spread)?sheets?|workbooks?|word|xlsx?|docx?|3d|cad|step[- ]files?|stl|glb|photoshop|psd|illustrator|after ?effects|autocad|dwg|dxf|solidworks|rhino|sketchup|skp|obs|stream(?:ing)?)\b/i;

/**
 * The verb has to come before the device: "connect my phone" matches, "my phone won't connect"
 * doesn't. The dot stops at a line break, so both must stand on one line.
 */
const aboutNewDevice = /\b(?:connect|pair|install|set up|add)\b.*\b(?:phone|tablet|ipad|laptop|computer|pc|device)\b/i;

/** Tools for what the owner has connected: who has no such thing, reads of none. */
export function toolsOfOwnersThings(goal: string): string {
  const { homeAssistantUrl, telnyxConfig } = loadSettings();
  const { pairedDevices, bleConnectedWatchName } = smartDeviceHub.getState();
  const computers = deviceFleetManager.getState().activeDaraVorDevices.filter((device) => !device.isThisDevice && !isStranger(device));
  // A paired television without an address counts as none.
  const televisions = pairedDevices.filter(({ ip, type }) => ip && type === "tv");
  // By the next request it knows what was installed meanwhile.
  void desktopAppBridge.scanInstalledApps();
  const desktopApps = desktopAppBridge.getCachedApps().filter(({ installed }) => installed).map(({ id }) => id);
  const told = [
    ...(mayNeedApps(goal) ? ["call_official_api"] : []),
    ...(computers.length > 0 ? ["remote_control_device", "switch_back_local_device", "activate_remote_bot"] : []),
    ...(aboutNewDevice.test(goal) ? ["push_install_device"] : []),
    ...(homeAssistantUrl ? ["control_smart_device"] : []),
    ...(televisions.length > 0 ? ["control_smart_tv", "throw_to_device", "wake_on_lan"] : []),
    ...(bleConnectedWatchName ? ["send_watch_alert"] : []),
    ...(telnyxConfig?.enabled ? ["route_inbound_call", "verify_company_inbox", "provision_business_phone_and_sms"] : []),
    ...(desktopApps.length > 0 && aboutDesktopApps.test(goal) ? ["run_desktop_app_bridge"] : []),
  ];
  // No computer or television goes unmentioned through this early return, since either would have
  // put tools in the list.
  if (told.length === 0) return "";
  const names = computers.map(nameOf);
  return [
    "WHAT THE OWNER HAS CONNECTED:",
    ...told.map((tool) => {
      const facts = tools[tool];
      // A tool without facts or guide gives "", which the filter drops, so the model gets no bare
      // name.
      return facts && "guide" in facts ? `- ${JSON.stringify({ tool, ...facts.example })}: ${facts.guide}` : "";
    }).filter(Boolean),
    told.includes("run_desktop_app_bridge") && `Programs here that take scripts: ${desktopApps.map((id) => `${id} (${scriptLanguages[id] ?? ""})`).join(", ")}`,
    names.length > 0 && `His computers: ${escapeOutsideText(names.join(", "))}`,
    // Their names come from whoever stands in the network. With several, the tool asks which.
    televisions.length > 0 && `His televisions: ${televisions.length}`,
  ].filter(Boolean).join("\n");
}
