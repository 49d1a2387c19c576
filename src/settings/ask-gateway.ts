import { parseJson } from "#common/text/parse-json.ts";
import { getAccountEmail, getDeviceInstallId } from "#platform/account-identity.ts";
import { request } from "#platform/http/request.ts";
import { BrandConfig, isCloudGatewayConnected } from "./brand-config.ts";
import { isLocalOnly } from "./chosen-model.ts";
import { loadSettings } from "./settings-store.ts";

const usualWaitMs = 20_000;

export type GatewayAnswer =
  | { ok: true; status: number; body: unknown }
  /** Without a status it didn't answer. `body` may say why. */
  | { ok: false; status?: number; body?: unknown; error: string };

interface GatewayCall {
  /** Makes it a POST. */
  body?: object;
  headers?: Record<string, string>;
  email?: string;
  signal?: AbortSignal;
  longestWaitMs?: number;
}

/** False in a build without the maker's cloud, and while the owner lets nothing leave this computer. */
export function isGatewayOpen(): boolean {
  return isCloudGatewayConnected() && !isLocalOnly(loadSettings());
}

/** Why nothing goes to the maker's cloud, for the owner; "" while it does. */
export function closedGatewayNote(): string {
  if (isGatewayOpen()) return "";
  return isCloudGatewayConnected()
    ? "You let nothing leave this computer, so the studio isn't connected with its maker's cloud."
    : "This studio isn't connected with its maker's cloud.";
}

/** The one way to the maker's cloud. Never rejects. */
export async function askGateway(path: string, { body, headers, email = gatewayUser(), signal, longestWaitMs = usualWaitMs }: GatewayCall = {}): Promise<GatewayAnswer> {
  if (!isGatewayOpen()) return { ok: false, error: closedGatewayNote() };
  const answer = await request(BrandConfig.activeCloudGatewayUrl + path, {
    headers: { ...(body && { "Content-Type": "application/json" }), "X-User-Email": email, ...headers },
    ...(body && { method: "POST", body: JSON.stringify(body) }),
    ...(signal && { signal }),
    firstByteMs: longestWaitMs, silenceMs: longestWaitMs, via: "host", isOwnersAddress: true,
  });
  if (!answer.ok && answer.reason !== "status") return { ok: false, error: answer.error };
  const { status } = answer.response;
  const text = await answer.response.text().catch(() => "");
  const read = parseJson(text);
  if (!answer.ok) return { ok: false, status, body: read, error: answer.error };
  if (read === undefined && text.trim()) return { ok: false, status, error: "Something else than the cloud has answered, such as the sign-in page of a network." };
  return { ok: true, status, body: read };
}

/** Installations without an e-mail are told apart, too: nobody gets another's data. */
export function gatewayUser(): string {
  const email = getAccountEmail();
  return email.includes("@") ? email : gatewayGuest();
}

/** The installation's name until its owner has given his e-mail. */
export function gatewayGuest(): string {
  return `guest-${getDeviceInstallId()}@guest.invalid`;
}
