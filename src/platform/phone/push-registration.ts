/** What the companion relay gets, signed with the secret that phone and studio share. */
export interface PushRegistrationPayload {
  deviceToken: string;
  platform: string;
  deviceLabel: string;
  timestampMs: number;
  nonce: string;
  signatureHex: string;
}

interface PushRegistration {
  roomId: string;
  deviceToken: string;
  /** 32 bytes, in hexadecimal. */
  pairingSecretHex: string;
  platform: string;
  deviceLabel: string;
  timestampMs?: number;
  nonce?: string;
}

const longestPlatform = 24;
const longestLabel = 64;

/** Rejects for a secret that is none, and where the page has no cryptography. */
export async function buildPushRegistration(registration: PushRegistration): Promise<PushRegistrationPayload> {
  const { subtle } = globalThis.crypto ?? {};
  if (!subtle) throw new Error("crypto_unavailable");
  const secretHex = registration.pairingSecretHex.trim();
  if (!/^[0-9a-f]{64}$/i.test(secretHex)) throw new Error("invalid_pairing_secret_hex");
  const deviceToken = registration.deviceToken.trim();
  const timestampMs = registration.timestampMs ?? Date.now();
  const nonce = registration.nonce ?? crypto.randomUUID();

  const tokenHash = toHex(await subtle.digest("SHA-256", bytesOf(deviceToken)));
  const message = `${timestampMs}.${nonce}.fcm:${registration.roomId.trim()}:${tokenHash}`;
  const key = await subtle.importKey("raw", fromHex(secretHex), { name: "HMAC", hash: "SHA-256" }, false, ["sign"]);
  const signature = await subtle.sign("HMAC", key, bytesOf(message));
  return {
    deviceToken,
    platform: registration.platform.trim().slice(0, longestPlatform),
    deviceLabel: registration.deviceLabel.trim().slice(0, longestLabel),
    timestampMs,
    nonce,
    signatureHex: toHex(signature),
  };
}

function bytesOf(text: string): Uint8Array<ArrayBuffer> {
  return new TextEncoder().encode(text);
}

function toHex(buffer: ArrayBuffer): string {
  return Array.from(new Uint8Array(buffer), (byte) => byte.toString(16).padStart(2, "0")).join("");
}

function fromHex(hex: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(hex.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
}
