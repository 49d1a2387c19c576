/*
 * Shows a dialog that hands the studio to one more device, either as a pairing code or as a status
 * message with buttons for a new link and for finishing. Whether it is wanted is kept in
 * deviceFleetManager, not here: closing goes through its closePushInstall. The pairing and the
 * tunnel come from useFleetDoor.
 */
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import type { PushInstallModalState } from "#devices/fleet/updates/update-types.ts";
import type { FleetDoorState } from "#common/operations/fleet-operations.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
import { PairingCode } from "../fleet/PairingCode.tsx";
import { useFleetDoor } from "../fleet/use-fleet-door.ts";

/** One more of the owner's devices gets the studio. It opens once there is something to press, which then has the focus. */
export function ConnectDialog() {
  const modal = useServiceState(deviceFleetManager, ({ activePushInstallModal }) => activePushInstallModal);
  const door = useFleetDoor();
  // Both are needed, because WaysToConnect destructures them at once. A request alone leaves the
  // dialog shut until the door's state is there.
  const isOpen = modal !== undefined && door !== undefined;
  return (
    <Dialog isOpen={isOpen} onClose={deviceFleetManager.closePushInstall} title={modal?.device.name ? `Connect ${modal.device.name}` : "Connect a device"}>
      {isOpen && <WaysToConnect modal={modal} door={door} />}
    </Dialog>
  );
}

function WaysToConnect({ modal: { device, autoPairAppUrl: url, isBusy, statusMessage }, door: { pairing, tunnel } }: { modal: PushInstallModalState; door: FleetDoorState }) {
  // The modal's url stands after the spread, so it wins over one inside pairing. If either is
  // missing, the status and the buttons show instead.
  if (url && pairing) return <PairingCode pairing={{ ...pairing, url }} tunnel={tunnel} onCancel={deviceFleetManager.closePushInstall} />;
  return (
    <div className="flex flex-col items-start gap-4">
      <output className="wrap-anywhere">{statusMessage}</output>
      <div className="flex flex-wrap gap-2">
        <Button isBusy={isBusy} onClick={() => deviceFleetManager.pushInstallToGoogleDevice(device)}>Make a new link</Button>
        <Button kind="primary" onClick={deviceFleetManager.closePushInstall}>Done</Button>
      </div>
    </div>
  );
}
