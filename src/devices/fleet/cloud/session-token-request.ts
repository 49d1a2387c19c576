/*
 * Gets the session token for the signed-in account: the stored one if there is any, else a new one
 * from the gateway, which is stored for the next call. A stored token isn't checked here;
 * withSession forgets it after a 401 and then calls again.
 */
import { z } from "zod";
import { askGateway } from "#settings/ask-gateway.ts";
import type { FleetCore } from "../fleet-types.ts";
import { keepSessionToken, storedSessionToken } from "./session-token.ts";

const answerSchema = z.object({ ok: z.literal(true), fleetSessionJwt: z.string().min(1) });

/** "" where the gateway gives none. */
export async function ensureHardenedFleetSessionJwt(core: FleetCore): Promise<string> {
  const stored = storedSessionToken();
  if (stored) return stored;
  const { email, fleetToken, deviceId } = core.getState().masterAccount;
  if (!email || !fleetToken) return "";
  const answer = await askGateway("/v1/fleet/session-token", { email, body: { email, deviceId }, headers: { "X-Fleet-Token": fleetToken } });
  const { data } = answerSchema.safeParse(answer.ok ? answer.body : null);
  if (data) keepSessionToken(data.fleetSessionJwt);
  return data?.fleetSessionJwt ?? "";
}
