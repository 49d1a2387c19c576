import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import type { HomeBasePairing } from "#models/home-base/home-base-pairing.ts";

/** The computer whose page this phone has open. It tells which bot is active there. */
export function homeComputer({ studio, email, tunnelUrl }: HomeBasePairing): FleetDevice {
  const { id = "", name = "My computer", os = "", appVersion = "" } = studio ?? {};
  return {
    id, name, os, appVersion, buildTimestamp: 0, ip: location.hostname, endpoint: location.origin, ...(tunnelUrl && { tunnelUrl }), ...(email && { email }),
    isThisDevice: false, status: "online",
  };
}
