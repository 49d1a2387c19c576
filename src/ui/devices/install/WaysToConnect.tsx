/*
 * Shows how far connecting a device has come, and what can be done next. With a url and a pairing
 * it is the code; without a url, and once nothing is busy, it is the two buttons; otherwise the
 * status stands alone.
 */
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import type { PushInstallModalState } from "#devices/fleet/updates/update-types.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { PairingCode } from "../fleet/PairingCode.tsx";
import { useFleetDoor } from "../fleet/use-fleet-door.ts";

export function WaysToConnect({ modal: { device, autoPairAppUrl: url, isBusy, statusMessage } }: { modal: PushInstallModalState }) {
  // May still be undefined: then the code waits, though the url is there already.
  const door = useFleetDoor();
  return (
    <div className="flex flex-col items-start gap-4">
      {/* Beside the picture, it would say the same twice. */}
      <output className={url ? "sr-only" : "wrap-anywhere"}>{statusMessage}</output>
      {url && door?.pairing && <PairingCode pairing={{ ...door.pairing, url }} tunnel={door.tunnel} onCancel={deviceFleetManager.closePushInstall} />}
      {!url && !isBusy && (
        <div className="flex flex-wrap gap-2">
          <Button onClick={() => deviceFleetManager.pushInstallToGoogleDevice(device)}>Make a new link</Button>
          <Button kind="primary" onClick={deviceFleetManager.closePushInstall}>Done</Button>
        </div>
      )}
    </div>
  );
}
