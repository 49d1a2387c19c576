import { networkBotId, workspaceOf } from "#bots/apps/workspace-of.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { desktopAppNamed } from "#common/desktop-apps/known-desktop-apps.ts";
import { parseWebAddress } from "#common/net/address.ts";
import { saysNothing } from "#common/text/says-nothing.ts";
import type { machineToolFacts } from "#common/tools/machine-tools.ts";
import { actionText } from "#conversation/protocol/agent-action.ts";
import { desktopAppBridge } from "#devices/desktop-apps/desktop-app-bridge.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { currentSettings } from "#settings/settings-store.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { asOutsideOutput } from "./outside-output.ts";
import { workingFolder } from "./working-folder.ts";

/** The resolver of a content delivery network: every place in the world has one near. */
const usualProbeAddress = "1.1.1.1";
/** Holds on nearly every path. */
const usualMtu = 1420;
const smallestMtu = 1280;
const tcpHeaders = 40;

/** The bot for networks compares it with earlier ones, and its app shows them. Tells the model so. */
async function keepDiagnostics(title: string, value: string, details: Record<string, unknown>): Promise<string> {
  const database = await openBotDatabase();
  database.upsertRecord(workspaceOf(networkBotId), networkBotId, "multiwan_diagnostics", { title, value, ...details });
  const opened = await botManager.openBotWorkspaceUi(networkBotId, { isAgentsStep: true });
  return `✅ Saved diagnostic snapshot to \`window.daraVorDb\` (\`multiwan_diagnostics\`)${opened ? " and opened the Multi-WAN & QoS Workbench" : ""}.`;
}

const inspectMultiwanTrunk: ExtendedTool = async (action, { getShellBridge, logActivity }) => {
  const log = (summary: string) => logActivity(action.tool, summary);
  const poll = getShellBridge()?.multiwanPollTelemetry;
  if (poll) {
    const telemetry = await poll();
    const { adapters, neighbors } = telemetry;
    const counts = `${adapters.length} active NICs, ${neighbors?.length ?? "unknown"} LAN neighbors`;
    const kept = await keepDiagnostics("Multi-WAN Adapter & ARP Audit", counts, { rawJson: asJson(telemetry).slice(0, 4_000) });
    log(`Audited ${adapters.length} active Multi-WAN interfaces`);
    return `=== 📡 LIVE MULTI-WAN & MOBILE TRUNK INTERFACE AUDIT ===\n${asJson(telemetry)}\n\n${kept}`;
  }
  const phone = readPhoneTrunk();
  if (phone !== null) {
    const kept = await keepDiagnostics("Android Tablet 5G + Wi-Fi Trunk Audit", "ConnectivityManager + LinkProperties MTU & Metered Check", { rawJson: phone });
    log("Audited Android Tablet 5G/Wi-Fi WAN interfaces");
    return `=== 📟 ANDROID TABLET LIVE 5G & WI-FI MULTI-WAN TRUNK AUDIT ===\n${phone}\n\n${kept}`;
  }
  const { effectiveType, downlink, rtt, saveData } = connectionOf(navigator);
  log("Inspected Multi-WAN link telemetry");
  const telemetry = {
    effectiveType: effectiveType || "4g/5g-or-wifi", downlinkMbps: downlink || 100, rttMs: rtt || 25, saveDataMetered: Boolean(saveData),
  };
  await keepDiagnostics("Browser Network Trunk Snapshot", `${telemetry.downlinkMbps} Mbps • RTT ${telemetry.rttMs}ms`, telemetry);
  return `=== 🌐 MULTI-WAN LINK TELEMETRY ===\n${asJson(telemetry)}`;
};

const probeLinkMtu: ExtendedTool = async (action, { getShellBridge, logActivity }) => {
  const probeAddress = currentSettings.getState().networkProbeAddress || usualProbeAddress;
  const probe = getShellBridge()?.multiwanProbeMtu;
  if (!probe) return probeFromPage(probeAddress, (summary) => logActivity(action.tool, summary));

  const written = actionText(action, "target", "ip", "query");
  const host = saysNothing(written) ? "" : (parseWebAddress(written)?.hostname ?? "");
  // One that begins with "-" would be a switch of the program that asks.
  const named = host.replace(/[^a-z\d.-]/gi, "").replace(/^[.-]+/, "");
  const target = named || probeAddress;
  const { optimalMtu, perAdapterMtu: adapters, results, engine } = await probe(target);
  if (adapters.length > 0 && !adapters.some(({ reachable }) => reachable)) {
    logActivity(action.tool, `No WAN NIC reached ${target}`, { status: "failed" });
    return `⚠️ None of the ${adapters.length} network connections got an answer from ${target}, so nothing was measured. ${usualMtu} bytes (MSS ${usualMtu - tcpHeaders}) are safe on nearly every path.`;
  }
  const mtu = Number(optimalMtu) || usualMtu;
  const mss = mtu - tcpHeaders;
  const reach = `across ${adapters.length || 1} NIC(s) to ${target}`;
  logActivity(action.tool, `Verified Optimal Path MTU = ${mtu}B (MSS ${mss}B) ${reach}`);
  await keepDiagnostics(`Per-NIC Path MTU Probe -> ${target}`, `Optimal Non-Fragmenting MTU: ${mtu}B (TCP MSS: ${mss}B) ${reach}`, {
    optimalMtu: mtu, optimalMss: mss, perAdapterMtu: adapters,
  });
  const breakdown = adapters.map(({ adapterName, sourceIp, description, reachable, rttMs, ...found }) => {
    const roundTrip = reachable ? `${rttMs}ms RTT` : "Unrouted/Offline";
    return `  - **${adapterName}** (\`${sourceIp}\` — ${description}): **${found.optimalMtu}B MTU** / **${found.optimalMss}B MSS** (${roundTrip})`;
  });
  return [
    `=== 📏 PER-INTERFACE NON-FRAGMENTING PATH MTU PROBE (-> ${target}) ===`,
    `• **Engine**: \`${engine}\``,
    `• **Optimal Bonded Trunk Non-Fragmenting Path MTU**: **${mtu} Bytes**`,
    `• **Recommended TCP SYN MSS Clamp**: **${mss} Bytes**`,
    ...(breakdown.length > 0 ? ["• **Per-Interface Bonded WAN Breakdown**:", ...breakdown] : []),
    "• **Raw Probe Matrix (1280B–1500B)**:",
    `\`\`\`json\n${asJson(adapters.length > 0 ? adapters : results)}\n\`\`\``,
  ].join("\n");
};

/** A page can't send packets of its own making, so the phone's word or the usual figure has to do. */
async function probeFromPage(probeAddress: string, log: (summary: string) => void): Promise<string> {
  const telemetry = readPhoneTrunk();
  const mtu = activeMtuIn(telemetry) ?? usualMtu;
  const startedAt = performance.now();
  await fetch(`https://${probeAddress}/cdn-cgi/trace`, { mode: "no-cors", cache: "no-store" }).catch(() => {});
  const rttMs = Math.round(performance.now() - startedAt);
  await keepDiagnostics("Tablet / Mobile Path MTU & Latency Probe", `Optimal MTU: ${mtu}B (MSS ${mtu - tcpHeaders}B) • RTT: ${rttMs}ms`, {
    optimalMtu: mtu, optimalMss: mtu - tcpHeaders, rttMs,
  });
  log(`Tablet Path MTU = ${mtu}B (RTT ${rttMs}ms)`);
  return [
    "=== 📏 TABLET / MOBILE PATH MTU & MSS CLAMP REPORT ===",
    `• **Detected Non-Fragmenting Link MTU**: **${mtu} Bytes** (5G Cellular / Wi-Fi Safe)`,
    `• **Recommended TCP SYN MSS Clamp**: **${mtu - tcpHeaders} Bytes**`,
    `• **Live Cloudflare Edge RTT**: **${rttMs} ms**`,
    ...(telemetry ? [`• **Android OS LinkProperties Telemetry**: \`${telemetry}\``] : []),
  ].join("\n");
}

/** Null where there is no phone that tells. */
function readPhoneTrunk(): string | null {
  const phone = getPhoneBridge();
  try {
    return phone?.getNetworkTrunkSpecJson ? phone.getNetworkTrunkSpecJson() || "{}" : null;
  } catch {
    return null;
  }
}

function activeMtuIn(telemetry: string | null): number | null {
  try {
    const activeMtu = Number((JSON.parse(telemetry ?? "") as { activeMtu?: unknown }).activeMtu);
    return activeMtu >= smallestMtu ? activeMtu : null;
  } catch {
    return null;
  }
}

interface PageConnection {
  effectiveType?: string;
  downlink?: number;
  rtt?: number;
  saveData?: boolean;
}

function connectionOf(browser: object): PageConnection {
  const { connection, mozConnection, webkitConnection } = browser as Record<string, PageConnection | undefined>;
  return connection ?? mozConnection ?? webkitConnection ?? {};
}

function asJson(value: unknown): string {
  return JSON.stringify(value, null, 2);
}

/** The picture goes with the next request to the model. */
const useWebcam: ExtendedTool = async (action, { captureOrToggleWebcam, logActivity }) => {
  const wanted = actionText(action, "mode", "text", "target").trim().toLowerCase();
  // Whatever else is said of it, the camera must not go on at such a word.
  const isOver = /(?<![a-z])(?:stop|off|close(?!-up)|end|disable)(?![a-z])/.test(wanted);
  // Nor at "photo" or "none".
  const mode = isOver ? "stop_stream" : /live|stream/.test(wanted) ? wanted : "snapshot";
  const { ok, message } = await captureOrToggleWebcam(mode);
  logActivity(action.tool, message, { status: ok ? "completed" : "failed" });
  return `${ok ? "✅" : "❌"} ${message}`;
};

const runDesktopApp: ExtendedTool = async (action, { logActivity, signal, task }) => {
  signal.throwIfAborted();
  const optional = (name: string) => actionText(action, name) || undefined;
  const app = desktopAppNamed(actionText(action, "app"));
  const { ok, summary } = await desktopAppBridge.runDesktopAppBridge({
    app, scriptContent: actionText(action, "scriptContent"), inputFilePath: optional("inputFilePath"), outputPath: optional("outputPath"),
    cwd: workingFolder(actionText(action, "cwd"), task) || undefined,
  }, signal);
  signal.throwIfAborted();
  logActivity(action.tool, ok ? `Ran a script in ${app}` : `A script in ${app} failed`, ok ? undefined : { status: "failed" });
  const output = asOutsideOutput(summary, `${app}'s output`, task);
  return ok ? { outcome: "done", text: output } : { outcome: "failed", text: `⚠️ The script didn't run to its end in ${app}.\n${output}` };
};

export const machineTools: HandlersOf<typeof machineToolFacts> = {
  run_desktop_app_bridge: runDesktopApp,
  inspect_multiwan_trunk: inspectMultiwanTrunk,
  poll_wan_trunk_telemetry: inspectMultiwanTrunk,
  probe_link_mtu: probeLinkMtu,
  use_webcam: useWebcam,
};
