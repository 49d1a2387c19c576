/*
 * Passes the operations on to the one SmartDevices object and keeps no state itself, so every
 * window gets the same operations. Unlike the phone's route, it gives out the state with the PIN
 * still in it.
 */
import type { SmartDeviceOperations } from "#common/operations/smart-device-operations.ts";
import type { OperationFamily } from "../operations/operation-family.ts";
import type { SmartDevices } from "./smart-devices.ts";

export function smartDeviceFamily(devices: SmartDevices): OperationFamily {
  const operations: SmartDeviceOperations = {
    smartDeviceGetState: async () => devices.state(),
    smartDeviceSaveState: async (state) => devices.save(state),
    smartDeviceLanScan: () => devices.find(),
    smartDeviceTvControl: (command) => devices.control(command),
    smartDeviceHandoff: (handoff) => devices.handOff(handoff),
    smartDeviceTriggerEscalation: async (alert) => devices.escalate(alert),
  };
  return () => operations;
}
