import { z } from "zod";
import { doorPort } from "#common/fleet/door-protocol.ts";
import { fleetDeviceSchema, googleProfileDeviceSchema } from "#common/fleet/fleet-device.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { withoutNulls } from "#common/stored/without-nulls.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { isOwnersMainWindow } from "#platform/windows/owners-main-window.ts";
import { askGateway } from "#settings/ask-gateway.ts";
import { resolveAppVersion } from "../app-version.ts";
import type { CloudOperations, FleetCore, FleetState } from "../fleet-types.ts";
import { isStranger } from "../known-peers.ts";
import { answerPeerPrompt } from "../remote/incoming-prompts.ts";
import { fleetCommandSchema } from "./fleet-command.ts";
import { accountOf, askFleetGateway, withSession } from "./gateway-calls.ts";
import { handleIncomingCloudCommand } from "./incoming-commands.ts";

export const idleHeartbeatMs = 5 * 60_000;
const toleranceMs = 5000;

/** What a device has told as null, such as a tunnel that it doesn't have, may come back so. */
const told = <Schema extends z.ZodType>(schema: Schema) => z.preprocess(withoutNulls, schema);

const replySchema = z.object({
  ok: z.literal(true),
  fleetDevices: entriesOf(told(fleetDeviceSchema.partial({ isThisDevice: true, status: true, ip: true, endpoint: true, buildTimestamp: true, appVersion: true }))).catch([]),
  googleAccountDevices: entriesOf(told(googleProfileDeviceSchema)).catch([]),
  pendingCommands: entriesOf(told(fleetCommandSchema)).catch([]),
});
type Returned = z.infer<typeof replySchema>["fleetDevices"];

const linkSchema = z.object({ ok: z.literal(true), joinUrl: z.string().min(1), token: z.string().catch(""), expiresAt: z.coerce.number().catch(0) });
const refusalSchema = z.object({ error: z.string().min(1) });

export function createCloudOperations(core: FleetCore): CloudOperations {
  let lastHeartbeatAt = 0;

  return {
    async syncCloudFleetHeartbeat(reason = "event") {
      // Its answer holds the commands of other devices, which only that window takes.
      const account = accountOf(core);
      if (!isOwnersMainWindow() || !account) return;
      if (reason === "idle_5min" && Date.now() - lastHeartbeatAt < idleHeartbeatMs - toleranceMs) return;
      lastHeartbeatAt = Date.now();
      if (!core.getState().masterAccount.fleetToken) return;
      const answer = await askFleetGateway(core, "heartbeat", await heartbeatOf(core, reason), { hasSession: true });
      // The owner has signed out meanwhile, or in with another account.
      if (accountOf(core) !== account) return;
      const { data: reply } = replySchema.safeParse(answer.ok ? answer.body : null);
      const cloudProblem = answer.ok ? "" : (refusalSchema.safeParse(answer.body).data?.error ?? answer.error);
      if (!reply) return core.update({ cloudProblem });
      core.update((state) => ({
        cloudProblem, cloudDevices: reply.fleetDevices.map(({ id }) => id),
        activeDaraVorDevices: mergeDevices(state, reply.fleetDevices),
        googleAccountDevices: [
          ...state.googleAccountDevices, ...reply.googleAccountDevices.filter(({ id }) => !state.googleAccountDevices.some((known) => known.id === id)),
        ],
        cloudFleetTierStatus: "synced",
      }));
      for (const command of reply.pendingCommands) void handleIncomingCloudCommand(core, command).catch(() => {});
    },

    async reportCloudCommandReply(commandId, result, status = "completed") {
      if (answerPeerPrompt(commandId, result)) return;
      if (commandId && accountOf(core) && core.getState().masterAccount.fleetToken) await askFleetGateway(core, "command-reply", { commandId, status, result });
    },

    async createMagicDeviceJoinLink() {
      const { email, deviceId, fleetToken } = core.getState().masterAccount;
      if (!email) return { ok: false, message: "Sign in first to generate a 1-Tap Device Join Link." };
      const answer = await withSession(core, (session) => askGateway("/v1/fleet/join-token", {
        email, body: { email, deviceId }, headers: { ...(session && { "X-Fleet-Session": session }), ...(fleetToken && { "X-Fleet-Token": fleetToken }) },
      }));
      const { data: link } = linkSchema.safeParse(answer.ok ? answer.body : null);
      if (link) return { ...link, message: `Created 15-minute Magic Join Link: ${link.joinUrl}` };
      if (!answer.ok && answer.status === undefined) return { ok: false, message: answer.error || "Network error creating Magic Join Link." };
      return { ok: false, message: refusalSchema.safeParse(answer.body).data?.error ?? "Could not create Magic Join Link." };
    },
  };
}

async function heartbeatOf(core: FleetCore, reason: string): Promise<object> {
  const endpoints = await getShellBridge()?.gpuBridgeGetEndpoints?.().catch(() => null);
  const { masterAccount, activeDaraVorDevices, googleAccountDevices } = core.getState();
  const own = activeDaraVorDevices.find(({ isThisDevice }) => isThisDevice);
  const lanIp = endpoints?.primaryLanIp === "127.0.0.1" ? undefined : endpoints?.primaryLanIp;
  // While this device mirrors another one, its own bot stays here.
  const { deviceId, deviceName, os, activeBotId, activeBotName, activeBotIcon } = masterAccount;
  return {
    deviceId, deviceName, os: os || "windows", appVersion: resolveAppVersion(), buildTimestamp: own?.buildTimestamp || Date.now(),
    lanIp: lanIp ?? own?.ip ?? "127.0.0.1", bridgePort: endpoints?.port ?? doorPort,
    tunnelUrl: endpoints?.tunnelUrl ?? endpoints?.tailscaleUrls[0] ?? own?.tunnelUrl ?? null,
    activeBotId, activeBotName, activeBotIcon, discoveredGoogleDevices: googleAccountDevices, reason,
  };
}

/** What the local network knows better stays, unless it doesn't let this device in there. Nothing is taken away. */
function mergeDevices({ activeDaraVorDevices, masterAccount }: FleetState, returned: Returned): FleetState["activeDaraVorDevices"] {
  const devices = new Map(activeDaraVorDevices.map((device) => [device.id, device]));
  for (const device of returned) {
    if (!device.id || device.id === masterAccount.deviceId) continue;
    const known = devices.get(device.id);
    const { appVersion, buildTimestamp, activeBotId, activeBotName, activeBotIcon } = device;
    const news = Object.fromEntries(Object.entries({ appVersion, buildTimestamp, activeBotId, activeBotName, activeBotIcon }).filter(([, value]) => value));
    const isNear = known !== undefined && known.endpoint.startsWith("http") && !isStranger(known);
    devices.set(device.id, isNear ? { ...known, ...news } : {
      ip: "Google Cloud Fleet", appVersion: "", buildTimestamp: 0, status: "online", ...device, endpoint: `cloud://${device.id}`, isThisDevice: false,
    });
  }
  return [...devices.values()];
}
