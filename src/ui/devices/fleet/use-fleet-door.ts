import { useEffect, useState } from "react";
import type { FleetDoorState } from "#common/operations/fleet-operations.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

/** The studio's door for other devices, as it stands; undefined until the host has told. */
export function useFleetDoor(): FleetDoorState | undefined {
  const [door, setDoor] = useState<FleetDoorState>();
  useEffect(() => {
    const stop = getShellBridge()?.onFleetDoorChange?.(setDoor);
    void getShellBridge()?.fleetDoorState?.().then(setDoor, () => {});
    return stop;
  }, []);
  return door;
}
