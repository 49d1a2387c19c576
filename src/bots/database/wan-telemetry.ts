import { z } from "zod";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { BotRecordsStore } from "./bot-records-store.ts";

/** The bot whose app shows this device's connections, wherever the owner works. */
const place = ["default", "official-multiwan-qos-bonding-architect"] as const;
/** An app may ask as often as it likes. */
const shortestPauseMs = 1_000;

/** What the phone doesn't tell, or tells in another form, is as it usually is. */
const relaySchema = z.object({
  wifiIp: z.string().catch(""),
  relayPort: z.number().catch(8899),
  deviceModel: z.string().min(1).catch("Android 5G Node"),
  cellularInterface: z.string().min(1).catch("rmnet_data0"),
  cellularMtu: z.number().catch(1420),
  relayActive: z.boolean().catch(false),
  cellularConnected: z.boolean().catch(false),
});

/** Keeps what the device tells of its connections among the bot's records: so each window and each app hears of it. */
export class WanTelemetry {
  readonly #records: BotRecordsStore;
  #lastPollAt = -Infinity;

  constructor(records: BotRecordsStore) {
    this.#records = records;
  }

  /** Never fails. */
  async pollAndBroadcastHostWanTelemetry(): Promise<void> {
    if (performance.now() - this.#lastPollAt >= shortestPauseMs) await this.#poll();
  }

  async #poll(): Promise<void> {
    this.#lastPollAt = performance.now();
    try {
      const telemetry = await (getShellBridge()?.multiwanPollTelemetry?.() ?? readPhone());
      if (telemetry) this.#records.upsertRecord(...place, "wan_telemetry", { ...telemetry, id: "latest" });
    } catch (error) {
      console.warn("[DaraVor Bots] the device does not tell of its connections.", error);
    }
  }

  /** Lets the phone pass on its cellular connection, or ends that. Never fails. */
  async handleCellularRelayToggle(isEnabled: boolean): Promise<void> {
    const phone = getPhoneBridge();
    if (!phone) return;
    try {
      const answer = isEnabled ? phone.startCellularRelayNode?.(false) : phone.stopCellularRelayNode?.();
      const node = relaySchema.parse(JSON.parse(answer || "{}"));
      if (node.wifiIp && node.wifiIp !== "127.0.0.1") {
        this.#records.upsertRecord(...place, "wan_relay_nodes", { ...node, id: `relay_${node.wifiIp.replace(/[^a-z\d]/gi, "_")}` });
      }
    } catch (error) {
      console.warn("[DaraVor Bots] the phone's relay could not be switched.", error);
      return;
    }
    // What was read a moment ago doesn't know of the switch.
    await this.#poll();
  }
}

function readPhone(): Record<string, unknown> | null {
  const text = getPhoneBridge()?.getNetworkTrunkSpecJson?.();
  return text ? (JSON.parse(text) as Record<string, unknown>) : null;
}
