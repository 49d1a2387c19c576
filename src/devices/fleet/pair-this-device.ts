import { z } from "zod";
import { pairAnswerSchema, pairPath } from "#common/fleet/door-protocol.ts";
import { headersForHome, loadHomeBasePairing, saveHomeBasePairing } from "#models/home-base/home-base-pairing.ts";
import { request } from "#platform/http/request.ts";
import { updateSettings } from "#settings/settings-store.ts";

const refusalSchema = z.object({ error: z.string().min(1) });

/** Lets this phone in at the computer whose page it has open. Answers what went wrong, "" for nothing. */
export async function pairThisDevice(secret: string, deviceName: string): Promise<string> {
  const former = loadHomeBasePairing();
  const answer = await request(pairPath, {
    method: "POST", firstByteMs: 10_000, body: JSON.stringify({ secret, deviceName, formerId: former?.deviceId }),
    // Its earlier key ends with that.
    headers: { "Content-Type": "application/json", ...headersForHome(location.origin) },
  });
  if (!answer.ok && answer.reason !== "status") return "The computer doesn't answer. Is the studio still open there, and this device in the same network?";
  const body: unknown = await answer.response.json().catch(() => null);
  const { data: paired } = pairAnswerSchema.safeParse(body);
  if (!paired) return refusalSchema.safeParse(body).data?.error ?? "There is no studio at this address.";
  const { deviceId, token: fleetToken, studio, lanUrls, tailscaleUrls, tunnelUrl } = paired;
  const isKept = saveHomeBasePairing({
    fleetToken, deviceId, deviceName: paired.deviceName, lanUrls, tailscaleUrls, tunnelUrl, hostOrigin: location.origin,
    studio: { id: studio.deviceId, name: studio.deviceName, os: studio.os, appVersion: studio.version },
  });
  // What a phone can't do itself, its computer does: it reads other sites' pages, and lends its voice.
  // Where it answers itself, it thinks with that computer's model, unless it has a key of its own.
  if (isKept) {
    await updateSettings((settings) => ({
      ...settings, remoteBridgeUrl: location.origin,
      // He may hold it among strangers.
      ...(former === null && { autoSpeak: false }),
      ...(!settings.isAwaitingSecrets && !settings.providers[settings.activeProvider].apiKey.trim() && { activeProvider: "local" as const, activeModel: studio.deviceName }),
    }));
  }
  return isKept ? "" : "This browser keeps nothing, so it can't stay connected. Leave its private mode, and try again.";
}
