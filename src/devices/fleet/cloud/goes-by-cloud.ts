import type { FleetDevice } from "#common/fleet/fleet-device.ts";
import { isGatewayOpen } from "#settings/ask-gateway.ts";
import type { FleetState } from "../fleet-types.ts";

/** Whether the gateway can hand something to the device: the owner has signed in there as well. */
export function hasCloudRoad({ masterAccount, cloudDevices }: FleetState, { id }: FleetDevice): boolean {
  return isGatewayOpen() && masterAccount.signedIn && cloudDevices.includes(id);
}

/** The device is worked on that way, for its door isn't within reach. */
export function goesByCloud(state: FleetState): boolean {
  const { remoteControlTarget: target, remoteProblem } = state;
  const isAway = target !== undefined && (!target.endpoint.startsWith("http") || (remoteProblem !== undefined && !remoteProblem.mustPair));
  return isAway && hasCloudRoad(state, target);
}
