/*
 * Builds the signed body with which a phone's push token is registered. The texts are trimmed,
 * then the token's hash is signed together with the room, the time and a nonce, using HMAC-SHA-256
 * under the decoded secret. Time and nonce are made here unless the caller gives them.
 */
import { hmacSha256, sha256 } from "./sha256.ts";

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

/** Throws for a secret that is none. */
export function buildPushRegistration(registration: PushRegistration): PushRegistrationPayload {
  const secretHex = registration.pairingSecretHex.trim();
  // `fromHex` checks nothing itself: it would drop an odd last digit and read "zz" as 0.
  if (!/^[0-9a-f]{64}$/i.test(secretHex)) throw new Error("invalid_pairing_secret_hex");
  const deviceToken = registration.deviceToken.trim();
  const timestampMs = registration.timestampMs ?? Date.now();
  const nonce = registration.nonce ?? toHex(crypto.getRandomValues(new Uint8Array(16)));

  // The room is signed but not part of the result, so the caller has to send it along.
  const message = `${timestampMs}.${nonce}.fcm:${registration.roomId.trim()}:${toHex(sha256(bytesOf(deviceToken)))}`;
  return {
    deviceToken,
    platform: registration.platform.trim().slice(0, longestPlatform),
    deviceLabel: registration.deviceLabel.trim().slice(0, longestLabel),
    timestampMs,
    nonce,
    signatureHex: toHex(hmacSha256(fromHex(secretHex), bytesOf(message))),
  };
}

function bytesOf(text: string): Uint8Array {
  return new TextEncoder().encode(text);
}

function toHex(bytes: Uint8Array): string {
  // Without the padding, byte 10 would give "a" instead of "0a".
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
}

function fromHex(hex: string): Uint8Array {
  return Uint8Array.from(hex.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));
}
