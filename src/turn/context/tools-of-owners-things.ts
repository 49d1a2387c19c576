import { businessToolFacts } from "#common/tools/business-tools.ts";
import { deviceToolFacts } from "#common/tools/device-tools.ts";
import { machineToolFacts } from "#common/tools/machine-tools.ts";
import type { ToolGroup } from "#common/tools/tool-facts.ts";
import { mayNeedApps } from "#connectors/agent/connected-apps-for.ts";
import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { nameOf } from "#devices/fleet/fleet-core.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { loadSettings } from "#settings/settings-store.ts";

const tools: ToolGroup = { ...deviceToolFacts, ...machineToolFacts, ...businessToolFacts };
const aboutDesktopApps = /\b(?:blender|freecad|excel|word|xlsx|docx|3d|cad|step file|stl)\b/i;

/** Tools for what the owner has connected: who has no such thing, reads of none. */
export function toolsOfOwnersThings(goal: string): string {
  const { homeAssistantUrl, telnyxConfig } = loadSettings();
  const { pairedDevices, bleConnectedWatchName } = smartDeviceHub.getState();
  const computers = deviceFleetManager.getState().activeDaraVorDevices.filter(({ isThisDevice }) => !isThisDevice);
  const televisions = pairedDevices.filter(({ ip }) => ip);
  const told = [
    ...(mayNeedApps(goal) ? ["call_official_api"] : []),
    ...(computers.length > 0 ? ["remote_control_device", "switch_back_local_device", "activate_remote_bot"] : []),
    ...(homeAssistantUrl ? ["control_smart_device"] : []),
    ...(televisions.length > 0 ? ["control_smart_tv"] : []),
    ...(bleConnectedWatchName ? ["send_watch_alert"] : []),
    ...(telnyxConfig?.enabled ? ["route_inbound_call", "verify_company_inbox", "provision_business_phone_and_sms"] : []),
    ...(aboutDesktopApps.test(goal) ? ["run_desktop_app_bridge"] : []),
  ];
  if (told.length === 0) return "";
  const names = [...computers.map(nameOf), ...televisions.map(({ name }) => name)];
  return [
    "WHAT THE OWNER HAS CONNECTED:",
    ...told.map((tool) => {
      const facts = tools[tool];
      return facts && "guide" in facts ? `- ${JSON.stringify({ tool, ...facts.example })}: ${facts.guide}` : "";
    }).filter(Boolean),
    names.length > 0 && `His devices: ${escapeOutsideText(names.join(", "))}`,
  ].filter(Boolean).join("\n");
}
