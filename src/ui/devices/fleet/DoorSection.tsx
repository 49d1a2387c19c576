/*
 * Shows the state of this computer's door to other devices and lets the owner change it: connect a
 * device, close the outside address, or switch the door on and off. State comes from useFleetDoor,
 * and changes go out through the shell bridge, so the section isn't shown when either is absent.
 * The steps run through one helper, which reports failures and blocks the controls meanwhile. Only
 * cancelling a pairing goes straight to the bridge.
 */
import { useState } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { Switch } from "../../kit/fields/Switch.tsx";
import { PairedDevice } from "./PairedDevice.tsx";
import { PairingCode } from "./PairingCode.tsx";
import { tellOfFailure } from "./tell-of-failure.ts";
import { useFleetDoor } from "./use-fleet-door.ts";

/**
 * Follows the tunnel's address in the text below. A phone that was connected through the old
 * address has to be connected anew after a restart.
 */
const tunnelHint = "This address goes through Cloudflare, and changes whenever the studio starts. Then connect the phone again.";

/** Which of the owner's devices may give this computer work, and how one more joins them. */
export function DoorSection() {
  const door = useFleetDoor();
  // One flag for all steps, so that pairing, closing the address and the switch can't be started
  // over one another.
  const [isBusy, setIsBusy] = useState(false);
  const shell = getShellBridge();
  if (!door || !shell) return null;

  // The step is already under way when it gets here, as the callers pass the result of the bridge
  // call. That may be undefined where the bridge lacks the method, so the type is taken from
  // tellOfFailure. The controls open again only after the outcome is known.
  async function run(step: Parameters<typeof tellOfFailure>[0]) {
    setIsBusy(true);
    await tellOfFailure(step);
    setIsBusy(false);
  }

  return (
    <SettingsSection title="Your phone and other devices" hint="What you write there, this computer does, as long as the studio is open.">
      {door.devices.length > 0 && (
        <ul aria-label="Connected devices" className="flex flex-col gap-1">
          {door.devices.map((device) => <PairedDevice key={device.id} device={device} />)}
        </ul>
      )}
      {door.pairing ? (
        <PairingCode pairing={door.pairing} tunnel={door.tunnel} onCancel={() => void shell.fleetStopPairing?.()} />
      ) : (
        <Button className="self-start" disabled={isBusy} onClick={() => void run(shell.fleetStartPairing?.())}>Connect a device</Button>
      )}
      {door.tunnel.url && (
        <div className="flex flex-wrap items-center gap-2">
          <p className="min-w-0 flex-1 text-soft">{`Your devices also reach this computer from outside, at ${door.tunnel.url}. ${tunnelHint}`}</p>
          <Button size="small" isBusy={isBusy} onClick={() => void run(shell.fleetSetTunnel?.({ isOpen: false }))}>Close this address</Button>
        </div>
      )}
      <Switch
        label="Let your devices in"
        hint={door.isOpen ? door.problem || `They find this computer at ${door.addresses.join(", ")}.` : "Nothing in your network reaches the studio. Connecting a device switches this on."}
        isOn={door.isOpen}
        isDisabled={isBusy}
        onChange={(isOpen) => void run(shell.fleetSetDoor?.({ isOpen }))}
      />
    </SettingsSection>
  );
}
