import { Suspense } from "react";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../kit/lazy-part.ts";
import { Dialog } from "../../kit/overlays/Dialog.tsx";

const WaysToConnect = lazyPart(() => import("./WaysToConnect.tsx").then((module) => module.WaysToConnect));

/** One more of the owner's devices gets the studio. */
export function PushInstallDialog() {
  const modal = useServiceState(deviceFleetManager, ({ activePushInstallModal }) => activePushInstallModal);
  return (
    <Dialog isOpen={modal !== undefined} onClose={deviceFleetManager.closePushInstall} title={modal?.device.name ? `Connect ${modal.device.name}` : "Connect a device"}>
      {modal && <Suspense><WaysToConnect modal={modal} /></Suspense>}
    </Dialog>
  );
}
