import { Suspense, useState } from "react";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { lazyPart } from "../../kit/lazy-part.ts";

const ConnectDialog = lazyPart(() => import("./ConnectDialog.tsx").then((module) => module.ConnectDialog));

/** Loads the dialog in which one more device gets the studio, once it is asked for. */
export function PushInstallDialog() {
  const isAskedFor = useServiceState(deviceFleetManager, ({ activePushInstallModal }) => activePushInstallModal !== undefined);
  // It stays, so that it can fade out.
  const [isNeeded, setIsNeeded] = useState(false);
  if (isAskedFor && !isNeeded) setIsNeeded(true);
  return isNeeded && <Suspense><ConnectDialog /></Suspense>;
}
