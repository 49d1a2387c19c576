import { getPhoneBridge } from "./phone-bridge.ts";
import { buildPushRegistration } from "./push-registration.ts";

export interface CompanionPairing {
  /** The address of the companion relay. */
  workerOrigin: string;
  roomId: string;
  pairingSecretHex: string;
  deviceLabel?: string;
  /** In place of the page's own. */
  fetch?: typeof globalThis.fetch;
}

export interface CompanionPushResult {
  /** The phone has taken the pairing for the watch. */
  syncedNativePrefs: boolean;
  /** The relay knows where to send news. */
  fcmRegistered: boolean;
  fcmToken?: string;
}

/** Hands the watch its pairing, and has the relay send news to this phone. Never rejects. */
export async function registerCompanionPush(pairing: CompanionPairing): Promise<CompanionPushResult> {
  const { workerOrigin, roomId, pairingSecretHex } = pairing;
  const phone = getPhoneBridge();
  const syncedNativePrefs = attempt(() => {
    phone?.saveMissionPairingForWatch?.(workerOrigin, roomId, pairingSecretHex);
    return phone?.saveMissionPairingForWatch !== undefined;
  }) ?? false;
  const fcmToken = attempt(() => String(phone?.getFcmToken?.() ?? "").trim()) ?? "";
  const fcmRegistered = fcmToken !== "" && (await register(pairing, fcmToken).catch(() => false));
  return { syncedNativePrefs, fcmRegistered, ...(fcmToken && { fcmToken }) };
}

async function register(pairing: CompanionPairing, deviceToken: string): Promise<boolean> {
  const { workerOrigin, pairingSecretHex, deviceLabel = "Android Companion", fetch = globalThis.fetch } = pairing;
  const roomId = pairing.roomId.trim();
  if (!roomId) return false;
  const payload = buildPushRegistration({ roomId, deviceToken, pairingSecretHex, platform: "android", deviceLabel });
  const address = `${workerOrigin.replace(/\/+$/, "")}/v1/mission/fcm-register?room=${encodeURIComponent(roomId)}`;
  const response = await fetch(address, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify(payload),
  });
  return response.ok;
}

function attempt<Value>(call: () => Value): Value | null {
  try {
    return call();
  } catch {
    return null;
  }
}
