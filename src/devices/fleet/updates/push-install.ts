import type { GoogleProfileDevice } from "#common/fleet/fleet-device.ts";
import type { FleetDoorState } from "#common/operations/fleet-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import type { FleetCore } from "../fleet-types.ts";
import type { PushInstallModalState, UpdateOperations } from "./update-types.ts";

/** One more device gets the studio: it opens a link to this computer's door, which lets it in. */
export function createPushInstall(core: FleetCore): Pick<UpdateOperations, "pushInstallToGoogleDevice" | "closePushInstall"> {
  let stopFollowing = () => {};
  const show = (change: Partial<PushInstallModalState>) => core.update(({ activePushInstallModal: modal }) => ({ activePushInstallModal: modal && { ...modal, ...change } }));

  return {
    async pushInstallToGoogleDevice(device) {
      const shell = getShellBridge();
      if (!shell?.fleetStartPairing) return { ok: false, message: "Another device is connected at your computer." };
      stopFollowing();
      show({ isBusy: true });
      const known = (await shell.fleetDoorState?.().catch(() => null))?.devices ?? [];
      const answer = await shell.fleetStartPairing().catch(asFailure);
      const state = answer.ok ? stateOf(answer.door, device, known) : { autoPairAppUrl: "", statusMessage: answer.error };
      core.update({ activePushInstallModal: { device, isBusy: false, ...state }, lastStatusMessage: state.statusMessage });
      if (answer.ok) stopFollowing = shell.onFleetDoorChange?.((door) => show(stateOf(door, device, known))) ?? stopFollowing;
      return { ok: answer.ok, message: state.statusMessage };
    },

    closePushInstall() {
      stopFollowing();
      stopFollowing = () => {};
      if (core.getState().activePushInstallModal?.autoPairAppUrl) void getShellBridge()?.fleetStopPairing?.();
      core.update({ activePushInstallModal: undefined });
    },
  };
}

function stateOf({ pairing, devices }: FleetDoorState, device: GoogleProfileDevice, known: FleetDoorState["devices"]): Pick<PushInstallModalState, "autoPairAppUrl" | "statusMessage"> {
  const name = device.name ? `"${device.name}"` : "your device";
  if (pairing) return { autoPairAppUrl: linkFor(device, pairing.url), statusMessage: `📲 Ready for ${name} — scan the QR code or open the link there!` };
  const added = devices.find(({ id }) => !known.some((other) => other.id === id));
  return { autoPairAppUrl: "", statusMessage: added ? `${added.name} is connected.` : "This link isn't good any more." };
}

/** It tells the device what the owner calls it. */
function linkFor({ name, os }: GoogleProfileDevice, url: string): string {
  const link = new URL(url);
  if (name) link.searchParams.set("d", name);
  if (os) link.searchParams.set("os", os);
  return link.href;
}
