import { getDeviceInstallId, setAccountEmail } from "#platform/account-identity.ts";
import { doorPort } from "#common/fleet/door-protocol.ts";
import type { ShellFleetAccount } from "#common/operations/fleet-operations.ts";
import { loadHomeBasePairing, saveHomeBasePairing } from "#models/home-base/home-base-pairing.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendBroadcast } from "#platform/windows/broadcast.ts";
import { forgetSessionToken } from "./cloud/session-token.ts";
import { ownDeviceName } from "./fleet-core.ts";
import type { AccountOperations, FleetCore, FleetState } from "./fleet-types.ts";

export function createAccountOperations(core: FleetCore): AccountOperations {
  /** Its bot fields stay: only the page knows which bot is active. */
  const withAccount = (account: ShellFleetAccount) => ({ masterAccount: { ...core.getState().masterAccount, ...account } });
  const withOwnDevice = (change: Partial<FleetState["activeDaraVorDevices"][number]>) => ({
    activeDaraVorDevices: core.getState().activeDaraVorDevices.map((device) => (device.isThisDevice ? { ...device, ...change } : device)),
  });
  /** What the gateway has told of the account that was signed in. */
  const withoutCloud = () => ({
    activeDaraVorDevices: core.getState().activeDaraVorDevices.filter(({ endpoint }) => !endpoint.startsWith("cloud://")),
    googleAccountDevices: [], cloudFleetTierStatus: "idle", cloudProblem: "", cloudDevices: [],
  } as const);

  return {
    async refreshStatus() {
      const { fleetGoogleStatus, gpuBridgeGetEndpoints } = getShellBridge() ?? {};
      if (!fleetGoogleStatus) return;
      const [status, endpoints] = await Promise.all([fleetGoogleStatus().catch(() => null), gpuBridgeGetEndpoints?.().catch(() => null)]);
      if (!status?.ok) return;
      const { masterAccount: account } = status;
      if (account.email) setAccountEmail(account.email);
      // He may have signed in or out in another window.
      if (account.email !== core.getState().masterAccount.email) core.update(withoutCloud());
      const lanIp = endpoints?.primaryLanIp === "127.0.0.1" ? undefined : endpoints?.primaryLanIp;
      const tunnelUrl = endpoints?.tunnelUrl ?? endpoints?.tailscaleUrls[0];
      core.update({
        ...withAccount(account),
        ...withOwnDevice({
          id: account.deviceId, name: ownDeviceName(account.deviceName), os: account.os,
          ...(lanIp && { ip: lanIp, endpoint: `http://${lanIp}:${endpoints?.port ?? doorPort}` }),
          ...(tunnelUrl && { tunnelUrl }),
        }),
        ...(account.discoveredGoogleDevices && { googleAccountDevices: account.discoveredGoogleDevices }),
      });
    },

    async signIn(email) {
      const answer = await getShellBridge()?.fleetGoogleLogin?.({ email }).catch(() => null);
      if (!answer) return "The studio's host doesn't answer.";
      if (!answer.ok) return answer.error;
      if (answer.masterAccount.email !== core.getState().masterAccount.email) {
        forgetSessionToken();
        core.update(withoutCloud());
      }
      setAccountEmail(answer.masterAccount.email);
      core.update(withAccount(answer.masterAccount));
      sendBroadcast("daravor_devices", "changed");
      await core.manager.syncCloudFleetHeartbeat();
      return core.getState().cloudProblem;
    },

    async signOutGoogle() {
      const { fleetGoogleLogout } = getShellBridge() ?? {};
      const answer = await fleetGoogleLogout?.().catch(() => null);
      if (fleetGoogleLogout && !answer) return;
      // The other device has to hear of it while this one still has its keys.
      if (core.getState().remoteControlTarget) core.manager.stopRemoteControl();
      forgetSessionToken();
      const signedOut = { ...withoutCloud(), lastStatusMessage: "Signed out of Vyra Bot Master Google Fleet." };
      if (answer) {
        setAccountEmail("");
        core.update({ ...withAccount(answer.masterAccount), ...signedOut });
        return sendBroadcast("daravor_devices", "changed");
      }
      saveHomeBasePairing(null);
      core.update(({ masterAccount }) => ({ masterAccount: { ...masterAccount, signedIn: false, email: "", fleetToken: "", name: "" }, ...signedOut }));
    },

    async updateLocalDeviceName(text) {
      const deviceName = text.trim();
      const answer = deviceName ? await getShellBridge()?.fleetUpdateLocalNode?.({ deviceName }).catch(() => null) : null;
      if (!answer) return;
      core.update({
        ...withAccount(answer.masterAccount), ...withOwnDevice({ name: ownDeviceName(deviceName) }), lastStatusMessage: `Renamed this device to "${deviceName}".`,
      });
      sendBroadcast("daravor_devices", "changed");
    },
  };
}

/** A phone is what its computer has called it; a page without either counts as a device of its own. */
export function accountWithoutHost(): Partial<FleetState["masterAccount"]> {
  const pairing = loadHomeBasePairing();
  return {
    deviceId: pairing?.deviceId ?? getDeviceInstallId(), deviceName: pairing?.deviceName ?? "This browser", os: systemOfPage(),
    ...(pairing?.email && { email: pairing.email, signedIn: true }),
  };
}

function systemOfPage(): string {
  const { userAgent } = navigator;
  if (/android/i.test(userAgent)) return "android";
  if (/iphone|ipad/i.test(userAgent)) return "ios";
  if (/mac os/i.test(userAgent)) return "macos";
  return /windows/i.test(userAgent) ? "windows" : "linux";
}
