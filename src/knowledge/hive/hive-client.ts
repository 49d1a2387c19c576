import { z } from "zod";
import { getDeviceInstallId } from "#platform/account-identity.ts";
import { request } from "#platform/http/request.ts";
import { hiveBaseUrls } from "./hive-address.ts";
import { hiveBreaker } from "./hive-breaker.ts";
import { unsealHiveEnvelope } from "./sealed/hive-envelope.ts";
import { buildHiveHeaders, ensureHiveSession, forgetHiveSession, hiveSessionToken, isHiveSessionAlive } from "./hive-session.ts";

interface HiveRequest {
  method?: "GET" | "POST";
  headers?: Record<string, string>;
  body?: string;
}

interface HiveFetchOptions {
  /** For each address of the exchange. */
  timeoutMs?: number;
  /** Also while the exchange counts as unreachable. */
  bypassCircuitBreaker?: boolean;
}

type HiveReply = Record<string, unknown>;

const unreachableStatuses = new Set([502, 503, 504]);
const replySchema = z.record(z.string(), z.unknown());
const sealedSchema = z.object({ sealed: z.literal(true), envelope: z.string() });

/** Asks the exchange. Null for whatever goes wrong; it never rejects. */
export async function hiveFetch(path: string, call: HiveRequest = {}, options: HiveFetchOptions = {}): Promise<HiveReply | null> {
  const { timeoutMs = 1_500, bypassCircuitBreaker = false } = options;
  const baseUrls = hiveBaseUrls();
  if (baseUrls.length === 0 || (hiveBreaker.isOffline() && !bypassCircuitBreaker)) return null;
  if ((call.method === "POST" || hiveSessionToken()) && !isHiveSessionAlive()) await ensureHiveSession();

  for (const baseUrl of baseUrls) {
    const token = hiveSessionToken();
    const result = await request(baseUrl + path, {
      ...call, headers: buildHiveHeaders(call.headers), signal: AbortSignal.timeout(timeoutMs), via: "host", isOwnersAddress: true,
    });
    if (!result.ok && result.reason === "status" && !unreachableStatuses.has(result.response.status)) {
      if (result.response.status === 401) forgetHiveSession(token);
      return null;
    }
    const reply = result.ok ? replySchema.safeParse(await result.response.json().catch(() => null)).data : undefined;
    if (!reply) continue;
    hiveBreaker.markOnline();
    return unseal(reply, token);
  }
  hiveBreaker.tripOffline("hive_fetch_timeout_or_unreachable");
  return null;
}

/** As in a web address, not as in a form. */
export function queryOf(parameters: Record<string, string>): string {
  return Object.entries(parameters).map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join("&");
}

/** One that can't be opened stays as it is: it has none of the fields that anybody looks for. */
async function unseal(reply: HiveReply, token: string): Promise<HiveReply> {
  const sealed = sealedSchema.safeParse(reply).data;
  if (!sealed || !token) return reply;
  return replySchema.safeParse(await unsealHiveEnvelope(sealed.envelope, token, getDeviceInstallId())).data ?? reply;
}
