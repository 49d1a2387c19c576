import { QRCodeSVG } from "qrcode.react";
import { useState } from "react";
import type { DoorPairing, FleetDoorState } from "#common/operations/fleet-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { Switch } from "../../kit/fields/Switch.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { PairedDevice } from "./PairedDevice.tsx";
import { useFleetDoor } from "./use-fleet-door.ts";

const plainHint = "Others in this Wi-Fi could read along, and the phone's microphone stays off.";
const tunnelHint = "This address goes through Cloudflare, and changes whenever the studio starts. Then connect the phone again.";

/** Which of the owner's devices may give this computer work, and how one more joins them. */
export function DoorSection() {
  const door = useFleetDoor();
  const [isBusy, setIsBusy] = useState(false);
  const shell = getShellBridge();
  if (!door || !shell) return null;

  async function run(step: Promise<{ ok: boolean; error?: string }> | undefined) {
    setIsBusy(true);
    const answer = await step?.catch(asFailure);
    setIsBusy(false);
    if (answer && !answer.ok) showToast(answer.error ?? "That didn't work.", { tone: "failed" });
  }

  const setTunnel = (isOpen: boolean) => void run(shell.fleetSetTunnel?.({ isOpen }));

  return (
    <SettingsSection title="Your phone and other devices" hint="What you write there, this computer does, as long as the studio is open.">
      {door.devices.length > 0 && (
        <ul aria-label="Connected devices" className="flex flex-col gap-1">
          {door.devices.map((device) => <PairedDevice key={device.id} device={device} />)}
        </ul>
      )}
      {door.pairing ? (
        <PairingCode pairing={door.pairing} tunnel={door.tunnel} isBusy={isBusy} onTunnel={() => setTunnel(true)} />
      ) : (
        <Button className="self-start" disabled={isBusy} onClick={() => void run(shell.fleetStartPairing?.())}>Connect a device</Button>
      )}
      {door.tunnel.url && (
        <div className="flex flex-wrap items-center gap-2">
          <p className="min-w-0 flex-1 text-soft">{`Your devices also reach this computer from outside, at ${door.tunnel.url}. ${tunnelHint}`}</p>
          <Button size="small" isBusy={isBusy} onClick={() => setTunnel(false)}>Close this address</Button>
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

interface PairingCodeProps {
  pairing: DoorPairing;
  tunnel: FleetDoorState["tunnel"];
  isBusy: boolean;
  onTunnel: () => void;
}

function PairingCode({ pairing: { url, code }, tunnel, isBusy, onTunnel }: PairingCodeProps) {
  return (
    <div className="flex flex-wrap items-center gap-4">
      <QRCodeSVG value={url} size={168} marginSize={2} title="Opens the studio on your phone" className="rounded-control" />
      <div className="flex min-w-52 flex-1 flex-col items-start gap-2">
        <p>{`Scan this with your phone's camera. ${tunnel.url ? "It works from anywhere." : "It has to be in the same network."}`}</p>
        {code ? (
          <>
            <p className="text-soft">{`On a computer, open ${url.split("#")[0]} and enter`}</p>
            <p className="font-mono text-title tracking-widest">{`${code.slice(0, 3)} ${code.slice(3)}`}</p>
          </>
        ) : (
          <p className="text-soft">Somebody has typed too many wrong codes. The picture is still good; for another code, cancel and begin anew.</p>
        )}
        <p className="text-soft">Good for one device and five minutes.</p>
        {!tunnel.url && <p className="text-soft">{tunnel.canOpen ? plainHint : `${plainHint} Install the program cloudflared on this computer for a secure address.`}</p>}
        <div className="flex flex-wrap gap-2">
          {tunnel.canOpen && !tunnel.url && <Button size="small" isBusy={isBusy} onClick={onTunnel}>Use a secure address</Button>}
          <Button size="small" onClick={() => getShellBridge()?.fleetStopPairing?.()}>Cancel</Button>
        </div>
      </div>
    </div>
  );
}
