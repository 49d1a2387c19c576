import { askGateway, type GatewayAnswer } from "#settings/ask-gateway.ts";
import type { FleetCore } from "../fleet-types.ts";
import { ensureHardenedFleetSessionJwt } from "./session-token-request.ts";
import { forgetSessionToken } from "./session-token.ts";

/** The signed-in owner's e-mail as the gateway compares it; "" while nobody is signed in. */
export function accountOf(core: FleetCore): string {
  const { email, signedIn } = core.getState().masterAccount;
  return signedIn ? email.trim().toLowerCase() : "";
}

export async function askFleetGateway(core: FleetCore, path: string, body: object, { hasSession = false } = {}): Promise<GatewayAnswer> {
  const email = accountOf(core);
  const { fleetToken } = core.getState().masterAccount;
  const ask = (session: string) => askGateway(`/v1/fleet/${path}`, {
    email, body: { email, fleetToken, ...body }, headers: { "X-Fleet-Token": fleetToken, ...(session && { "X-Fleet-Session": session }) },
  });
  return hasSession ? withSession(core, ask) : ask("");
}

/** The gateway may have ended the session: then it gives a new one. */
export async function withSession(core: FleetCore, ask: (session: string) => Promise<GatewayAnswer>): Promise<GatewayAnswer> {
  const session = await ensureHardenedFleetSessionJwt(core);
  const answer = await ask(session);
  if (answer.status !== 401 || !session) return answer;
  forgetSessionToken();
  return ask(await ensureHardenedFleetSessionJwt(core));
}

/** The gateway hands it to the device with its next heartbeat. False where nobody is signed in, or it didn't take it. */
export async function sendCloudCommand(
  core: FleetCore, targetDeviceId: string, commandType: string, payload: object, options: { hasSession?: boolean } = {},
): Promise<boolean> {
  const { deviceId, deviceName, fleetToken } = core.getState().masterAccount;
  if (!accountOf(core) || !fleetToken) return false;
  const answer = await askFleetGateway(core, "command", { targetDeviceId, fromDeviceId: deviceId, fromDeviceName: deviceName, commandType, payload }, options);
  return answer.ok;
}
