/*
 * Lets the owner set the PIN with which screens and watches get in, and tells him how to use it.
 * The PIN is kept in smartDeviceHub; the hint also depends on the addresses of the fleet door.
 */
import { shippedPin } from "#common/operations/smart-device-operations.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { SavedText } from "../../docks/settings/SavedText.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { useFleetDoor } from "../fleet/use-fleet-door.ts";

/** Any other television, and a watch in the network: they show the PIN, and get what the owner hands over. */
export function ScreensAndPin() {
  const devicePin = useServiceState(smartDeviceHub, (hub) => hub.devicePin);
  const door = useFleetDoor();
  if (!getShellBridge()) return null;
  // Takes the first address. It is undefined while the door is unknown or has none, which leads to
  // the last hint.
  const [address] = door?.addresses ?? [];

  function save(pin: string) {
    // "1234" and "12345678" pass; "123" and "12a4" only bring the toast, and the hub keeps its
    // PIN.
    if (/^\d{4,8}$/.test(pin)) void smartDeviceHub.changePin(pin);
    else showToast("A PIN has four to eight digits.", { tone: "failed" });
  }

  // The shipped PIN is checked first, so no address is given out before the owner has chosen his
  // own.
  const hint = devicePin === shippedPin
    ? "Any television can show what you hand to it. Choose a PIN of your own first: this one opens nothing."
    : address
      ? `Any television shows what you hand to it: open ${address}/tv in its browser and enter this PIN.`
      : "Once you let your devices in, the browser of any television shows what you hand to it.";

  return (
    <Field
      label="PIN for screens and watches"
      hint={hint}
    >
      <SavedText value={devicePin} onSave={save} inputMode="decimal" />
    </Field>
  );
}
