/*
 * Gets, holds and hands out the one session token with which the exchange is called. Reading goes
 * through a check against the present address, so a token vanishes from view as soon as the
 * exchange changes or may not be called. Callers that need a fresh token await the renewal first
 * and then build their headers, which take whatever token is held at that moment.
 */
import { z } from "zod";
import { getAccountEmail, getDeviceInstallId } from "#platform/account-identity.ts";
import { request } from "#platform/http/request.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { keyValueStore } from "#platform/storage/key-value-store.ts";
import { getHiveBaseUrl } from "./hive-address.ts";

interface HiveSession {
  token: string;
  /** Whom and by which exchange it was issued to: no other one gets it. */
  email: string;
  baseUrl: string;
  /**
   * In milliseconds since 1970, compared directly with Date.now().
   */
  expiresAt: number;
}

/** Stands in for an owner who has given none. Nobody can have it. */
const guestEmail = "guest@studio.invalid";
const exchangeMs = 3_000;
const renewedBeforeMs = 300_000;
/**
 * Used when the answer names no usable end: a little under two hours.
 */
const usualLifeMs = 7_000_000;
/**
 * An expiresAt that is missing, zero or not a number becomes undefined and doesn't spoil the rest
 * of the answer.
 */
const answerSchema = z.object({ ok: z.literal(true), sessionToken: z.string().min(1), expiresAt: z.coerce.number().positive().optional().catch(undefined) });

/** Only in memory. */
let session: HiveSession | null = null;
let exchange: Promise<string> | null = null;

/**
 * The account's address goes before that of the paired fleet. One without an "@" is passed over.
 */
function resolveHiveUserEmail(): string {
  return [getAccountEmail(), emailOfPairedFleet()]
    .map((email) => email.trim().toLowerCase())
    .find((email) => email.includes("@") && email !== guestEmail) ?? guestEmail;
}

/** A token that the exchange accepts for a while yet; "" when it gives none. */
export async function ensureHiveSession(): Promise<string> {
  const baseUrl = getHiveBaseUrl();
  if (!baseUrl) return "";
  const email = resolveHiveUserEmail();
  const known = currentSession();
  // With six minutes left the token is reused, with four it is renewed. A changed email also asks
  // for a new one.
  if (known?.email === email && known.expiresAt - Date.now() > renewedBeforeMs) return known.token;
  // Who comes meanwhile shares this request, made with the first caller's address and email.
  // Cleared at the end, also after a failure, so that the next call can try again.
  exchange ??= askForSession(baseUrl, email).finally(() => (exchange = null));
  return exchange;
}

/** The token as it is, perhaps expired; "" for none. */
export function hiveSessionToken(): string {
  return currentSession()?.token ?? "";
}

/** The exchange no longer knows it. The next call that needs one gets another. */
export function forgetHiveSession(token: string): void {
  // The comparison matters when a late refusal of an old token arrives after a new one was issued:
  // the new one stays.
  if (session?.token === token) session = null;
}

export function isHiveSessionAlive(): boolean {
  return (currentSession()?.expiresAt ?? 0) > Date.now();
}

/**
 * Without a token or an email their headers are left out altogether. What the caller adds comes
 * last and replaces a header of the same name.
 */
export function buildHiveHeaders(extra: Record<string, string> = {}): Record<string, string> {
  const token = hiveSessionToken();
  const email = getAccountEmail();
  return {
    "Content-Type": "application/json",
    "X-Device-Install-Id": getDeviceInstallId(),
    "X-Vyra-Client": getShellBridge() ? "desktop-shell" : "web-browser",
    ...(token && { Authorization: `Bearer ${token}`, "X-Deva-Session": token, "X-Vyra-Envelope": "v1" }),
    ...(email && { "X-User-Email": email }),
    ...extra,
  };
}

async function askForSession(baseUrl: string, email: string): Promise<string> {
  const deviceInstallId = getDeviceInstallId();
  const result = await request(`${baseUrl}/v1/auth/hive-session`, {
    method: "POST",
    headers: { "Content-Type": "application/json", "X-Device-Install-Id": deviceInstallId, "X-User-Email": email },
    body: JSON.stringify({ email, deviceInstallId }),
    signal: AbortSignal.timeout(exchangeMs),
    via: "host",
    isOwnersAddress: true,
  });
  const answer = result.ok ? answerSchema.safeParse(await result.response.json().catch(() => null)).data : undefined;
  // The earlier session stays in place when a renewal fails.
  if (!answer) return "";
  const { sessionToken: token, expiresAt = Date.now() + usualLifeMs } = answer;
  session = { token, email, baseUrl, expiresAt };
  return token;
}

function currentSession(): HiveSession | null {
  // The session is hidden, not deleted: back at its own address it counts again.
  return session?.baseUrl === getHiveBaseUrl() ? session : null;
}

function emailOfPairedFleet(): string {
  try {
    // With nothing stored, parsing "" throws, and the catch turns that into "" like any other
    // unreadable entry.
    const { email } = JSON.parse(keyValueStore.read("daravor_mobile_fleet_pair") ?? "") as { email?: unknown };
    return typeof email === "string" ? email : "";
  } catch {
    return "";
  }
}
