import { doorPort } from "#common/fleet/door-protocol.ts";
import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { answersElsewhere } from "#models/home-base/answers-elsewhere.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { appBuiltAt } from "#settings/brand-config.ts";
import { resolveAppVersion } from "./app-version.ts";
import type { FleetCore, FleetState } from "./fleet-types.ts";
import { initialUpdateState } from "./updates/update-types.ts";

export const usualBot = { activeBotId: "vyra_cofounder", activeBotName: "Vyra Bot (Orsela)", activeBotIcon: "✨" } as const;
const ownMark = " (This Device)";

export function ownDeviceName(name: string): string {
  return name + ownMark;
}

/** The state of the fleet, which is replaced as a whole with each change. */
export function createFleetState(remoteAuditLog: FleetState["remoteAuditLog"]): Observable<FleetState> & Pick<FleetCore, "update"> {
  const state = observable<FleetState>(inOrder({
    masterAccount: {
      deviceId: "daravor_local_pc", deviceName: "My Desktop PC", os: "windows", signedIn: false, loggedIn: false, email: "", fleetToken: "", name: "",
      avatarUrl: "", displayName: "", ...usualBot,
    },
    activeDaraVorDevices: [ownDevice()],
    googleAccountDevices: [],
    remoteControlTarget: undefined,
    remoteViewMode: "remote",
    incomingRemoteSessions: [],
    incomingRemoteSession: undefined,
    remoteProblem: undefined,
    remoteSessionRejectedNotice: undefined,
    isPopOutMirrorOpen: false,
    localBeforeRemoteBotId: undefined,
    remoteScreenDataUrl: undefined,
    remoteAuditLog,
    remoteChatHistory: [],
    remoteBotConfig: undefined,
    isScanning: false,
    lastStatusMessage: undefined,
    cloudFleetTierStatus: "idle",
    cloudProblem: "",
    cloudDevices: [],
    cloudPrompts: [],
    ...initialUpdateState,
  }));
  return {
    getState: state.getState,
    subscribe: state.subscribe,
    update(change) {
      state.update((current) => inOrder({ ...current, ...(typeof change === "function" ? change(current) : change) }));
      const { remoteControlTarget, remoteViewMode } = state.getState();
      answersElsewhere.update(() => remoteControlTarget !== undefined && remoteViewMode === "remote");
    },
  };
}

function ownDevice(): FleetDevice {
  return {
    id: "daravor_local_pc", name: ownDeviceName("My Desktop PC"), os: "windows", appVersion: resolveAppVersion(), buildTimestamp: appBuiltAt, ip: "127.0.0.1",
    endpoint: `http://127.0.0.1:${doorPort}`, ...usualBot, isThisDevice: true, status: "online",
  };
}

/** What follows from other fields; and nobody is signed in without an e-mail. */
function inOrder(state: FleetState): FleetState {
  const { email, name } = state.masterAccount;
  const signedIn = state.masterAccount.signedIn && email.includes("@");
  return { ...state, incomingRemoteSession: state.incomingRemoteSessions.at(-1), masterAccount: { ...state.masterAccount, signedIn, loggedIn: signedIn, displayName: name || email } };
}

/** What the owner calls a device. */
export function nameOf({ name }: Pick<FleetDevice, "name">): string {
  return name.replace(/\(this device\)/i, "").trim();
}
